/*
 * Shows a reasoner's report on why an ontology is inconsistent: a summary, then one box per cause
 * with its classes, violations, axioms and tips. The modal picks between progress, error and
 * report; ReportView settles the verdict, and CauseView and ViolationView go down into the
 * details. Since reports may lack any field, each level either falls back to other words or leaves
 * the part out. Names and IRIs lead to their entities through navigateToEntity, without closing
 * the modal.
 */
import { TriangleAlert } from "lucide-react"
import type {
  InconsistencyCause,
  InconsistencyReport,
  IndividualViolation,
  PropertyViolation,
} from "../../../protocol/routes/reasoning.ts"
import { navigateToEntity } from "../../editing/navigateToEntity.ts"
import { unsureVerdict } from "../../editing/reasoning/ReasonerSnapshot.ts"
import { classNames } from "../../ui/classNames.ts"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { TextButton } from "../../ui/TextButton.tsx"
import { ManchesterText } from "../ManchesterDefinition.tsx"
import { linkJustificationText } from "./linkJustificationText.ts"

/** Reasoners leave out what they do not know. */
type Report = Partial<Omit<InconsistencyReport, "causes">> & {
  /**
   * Another name for `isConsistent`, read only when that one is missing.
   */
  readonly consistent?: boolean
  readonly causes?: readonly Cause[]
}
type Cause = Partial<Omit<InconsistencyCause, "violations" | "classes">> & {
  /**
   * Loosened to bare objects, so that ViolationView has to look at the keys before it reads
   * anything, and shapes it doesn't know still get through.
   */
  readonly violations?: readonly object[]
  readonly classes?: readonly { readonly label?: string; readonly iri?: string; readonly reason?: string }[]
}

interface InconsistencyExplanationModalProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  /**
   * Shown only when nothing is loading and there is no error, so an old report never stands beside
   * a newer failure.
   */
  readonly data?: Report | undefined
  readonly loading: boolean
  readonly error?: string | undefined
}

/** What makes the ontology contradict itself. */
export function InconsistencyExplanationModal({
  isOpen,
  onClose,
  data,
  loading,
  error,
}: InconsistencyExplanationModalProps) {
  if (!isOpen) return null
  return (
    <DialogFrame
      title="Inconsistency explanation"
      icon={<TriangleAlert size={17} className="text-error" />}
      width="large"
      closesOnBackdrop={false}
      onClose={onClose}
      flush
    >
      <div className="flex max-h-[70vh] flex-col gap-3 overflow-y-auto px-4 pt-1 pb-4">
        {loading ? (
          <p role="status" className="flex items-center gap-2 text-muted">
            <Spinner /> Computing explanation…
          </p>
        ) : error ? (
          <Notice tone="error">{error}</Notice>
        ) : data ? (
          <ReportView {...data} />
        ) : (
          <p className="text-muted">No explanation available.</p>
        )}
      </div>
    </DialogFrame>
  )
}

/**
 * `isConsistent` takes its default from `consistent`, which therefore has to be listed before it.
 * The default applies only to undefined: a given false stays false, whatever `consistent` says.
 */
function ReportView({
  consistent,
  isConsistent = consistent,
  message,
  totalIssues,
  causes = [],
  downgradedWarning,
}: Report) {
  // Replaces the whole report, message included, because a positive verdict reached with something
  // left out must not read as certain. An inconsistent report goes on to its causes even if it has
  // such a warning.
  if (isConsistent && downgradedWarning)
    return <Notice tone="warning">{unsureVerdict(downgradedWarning)}</Notice>
  // Three outcomes, as a missing verdict is neither true nor false. The report's own message comes
  // first, and an empty one falls back to this as well. The count below is tested by its type, so
  // 0 is still shown as "Issues detected: 0".
  const summary =
    isConsistent === undefined
      ? "Explanation"
      : isConsistent
        ? "Ontology is consistent"
        : "Ontology is inconsistent"
  return (
    <>
      <section aria-label="Summary">
        <h3 className="text-xs font-semibold text-faint uppercase">Summary</h3>
        <p className="font-medium">{message || summary}</p>
        {typeof totalIssues === "number" && <p className="text-muted">Issues detected: {totalIssues}</p>}
        {isConsistent === false && (
          <p className="text-error">The ontology failed consistency checks. See causes below.</p>
        )}
        {isConsistent && (
          <p className="text-success">The ontology is consistent; no inconsistency causes detected.</p>
        )}
      </section>
      {causes.length === 0 && <p className="text-muted">No detailed causes returned by the backend.</p>}
      {causes.map((cause, index) => (
        <CauseView key={index} {...cause} />
      ))}
    </>
  )
}

/**
 * Shared by the entries for classes, violations and axioms, so that they look alike within a
 * cause.
 */
const box = "rounded border border-line bg-sunken px-2.5 py-1.5"

/**
 * Each list goes through `listOf`, so a missing one just adds nothing. The entities belong to the
 * cause and not to a single axiom: every axiom's text is searched for all of them. Entries are
 * keyed by position, since they need not have a unique field.
 */
function CauseView(cause: Cause) {
  // Without a title the type stands in for it, as in a cause of which only `type` is known.
  const { type, title = type, severity, description, classes, violations, axioms, entities, tips } = cause
  return (
    <section aria-label={title} className="flex flex-col gap-2 rounded border border-line-strong px-3 py-2.5">
      <header className="flex items-baseline gap-3">
        <h3 className="min-w-0 flex-1 font-semibold wrap-break-word">{title}</h3>
        {severity && <span className="text-xs font-semibold text-error uppercase">{severity}</span>}
      </header>
      {description && <p className="text-muted">{description}</p>}
      {listOf(classes).map(({ iri, label = iri, reason }, index) => (
        <div key={index} className={box}>
          <b>{label || "Class"}</b>
          {reason && <p className="text-muted">{reason}</p>}
          <Iri type="Class">{iri}</Iri>
        </div>
      ))}
      {listOf(violations).map((violation, index) => (
        <div key={index} className={box}>
          <ViolationView violation={violation} />
        </div>
      ))}
      {listOf(axioms).map((axiom, index) => (
        <code key={index} className={classNames(box, "font-mono text-sm wrap-break-word")}>
          <ManchesterText
            pieces={linkJustificationText({ text: axiom, entities: listOf(entities) })}
            onNavigate={(entityIRI, entityType) => navigateToEntity({ entityIRI, entityType })}
          />
        </code>
      ))}
      {listOf(tips).length > 0 && (
        <ul className="list-disc pl-5 text-muted">
          {listOf(tips).map(tip => (
            <li key={tip}>{tip}</li>
          ))}
        </ul>
      )}
    </section>
  )
}

/**
 * Tells a violation by the keys it has. The property check must come first: a violation of a
 * domain also names an individual, and the other branch would show it without the property and the
 * sentence about the required class.
 */
function ViolationView({ violation }: { readonly violation: object }) {
  if (isOfProperty(violation)) {
    const { property, propertyIri, individual, constraintKind, requiredClass, conflictingClass } = violation
    return (
      <>
        <b>{property || "Property"}</b>
        <Iri type="ObjectProperty">{propertyIri}</Iri>
        {individual && (
          <p className="text-muted">
            <Name>{individual}</Name> is the {constraintKind} of this property, which requires type{" "}
            <Name>{requiredClass}</Name> — but it's already asserted as <Name>{conflictingClass}</Name>, which
            is declared disjoint with {requiredClass}.
          </p>
        )}
      </>
    )
  }
  // Only derivations with a `via` get a line. From Cat via Persian and a bare Dog comes "Cat —
  // inherited via Persian" and nothing about Dog, which is still listed among the classes.
  if (isOfIndividual(violation)) {
    const { individual, individualIri, disjointClasses, typeDerivations } = violation
    return (
      <>
        <b>{individual}</b>
        {disjointClasses && <p className="text-muted">Classes: {disjointClasses.join(", ")}</p>}
        {listOf(typeDerivations).map(
          ({ class: type, via }) =>
            via && (
              <p key={`${type} ${via}`} className="text-muted italic">
                {type} — inherited via {via}
              </p>
            ),
        )}
        <Iri type="Individual">{individualIri}</Iri>
      </>
    )
  }
  // Whatever has neither shape is shown as indented JSON. It is rendered as text, so markup within
  // a value appears literally.
  return <pre className="overflow-x-auto font-mono text-sm">{JSON.stringify(violation, null, 2)}</pre>
}

/**
 * Goes by the presence of a key, not by its value, and either key will do. The narrowed type stays
 * partial, so every field still has to be checked before use.
 */
function isOfProperty(violation: object): violation is Partial<PropertyViolation> {
  return "property" in violation || "propertyIri" in violation
}

/**
 * Also true of a property violation that names an individual, so it tells the two apart only after
 * `isOfProperty` has said no.
 */
function isOfIndividual(violation: object): violation is Partial<IndividualViolation> {
  return "individual" in violation
}

function Name({ children }: { readonly children: string | undefined }) {
  return <span className="font-medium text-ink">{children}</span>
}

/** Shows its entity behind the report, which stays open. */
function Iri({
  type,
  children,
}: {
  readonly type: "Class" | "ObjectProperty" | "Individual"
  readonly children: string | undefined
}) {
  // Lets callers pass an IRI without checking for it; a missing or empty one shows no button.
  if (!children) return null
  return (
    <TextButton
      className="block text-left font-mono text-xs wrap-break-word"
      onClick={() => navigateToEntity({ entityIRI: children, entityType: type })}
    >
      {children}
    </TextButton>
  )
}

/**
 * Goes further than a default value would: that covers only undefined, while this also turns null
 * or anything else that isn't an array into an empty list, so `map` and `length` work on whatever
 * the report holds.
 */
function listOf<Entry>(value: readonly Entry[] | undefined): readonly Entry[] {
  return Array.isArray(value) ? value : []
}
