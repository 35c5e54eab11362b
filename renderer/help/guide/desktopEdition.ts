/*
 * Puts together the desktop guide: four sections and two short hints. The wording of the sections
 * comes mostly from sharedSections.ts, so a change there can reach the web guide too; here they
 * get their order and this edition's own arguments.
 */
import { FolderPlus } from "lucide-react"
import type { GuideEdition } from "./guideContent.ts"
import {
  codeView,
  createFile,
  projectExample,
  projectPitfalls,
  projectPossibilities,
  projectPractice,
  reportIssue,
} from "./sharedSections.ts"

/**
 * The order of the list gives the numbers: the project section is shown as 1.
 */
export const desktopEdition: GuideEdition = {
  sections: [
    {
      key: "project",
      anchorId: "section-project",
      navigationLabel: "Create a Project",
      headerTitle: "How to Create a Project",
      icon: FolderPlus,
      content: [
        { kind: "practice", title: "A good start", items: projectPractice, box: projectExample },
        { kind: "pitfalls", title: "What goes wrong easily", items: projectPitfalls },
        { kind: "possibilities", title: "What is possible", items: projectPossibilities },
      ],
    },
    createFile("desktop"),
    reportIssue,
    codeView("the reference library"),
  ],
  quickReference: [
    { caption: "Need help?", text: "Press [Report Issue] on the start screen." },
    { caption: "Good habit", text: "Save often, and give things names that explain themselves." },
  ],
}
