import { OpenOntologies } from "./store/OpenOntologies.ts"
import { logLength } from "./store/StepPlaces.ts"

/**
 * From now on whoever asks for an ontology gets it saved, and all but the last step of its change log packed. Nobody must notice.
 * Gives the way back.
 */
export function keepLogsShort(): () => void {
  const { kept } = logLength
  const { open } = OpenOntologies.prototype
  logLength.kept = 1
  OpenOntologies.prototype.open = async function (id) {
    const opened = await open.call(this, id)
    // The second one waits until the log is packed.
    for (let time = 0; time < 2 && !opened.isDraft; time++) await opened.shared.save(true).catch(() => {})
    return opened
  }
  return () => {
    logLength.kept = kept
    OpenOntologies.prototype.open = open
  }
}
