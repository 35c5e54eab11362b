import { act, render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { useState } from "react"
import { expect, test, vi } from "vitest"
import type { ExpressionOffer } from "../../protocol/routes/edits.ts"
import { answerRequests } from "../core/testRequests.ts"
import { ExpressionField } from "./ExpressionField.tsx"

const x = (name: string) => `http://x#${name}`
const hasPart = { text: "'has part'", label: "has part", iri: x("hasPart"), type: "objectProperty" } as const
const wine = { text: "'Red wine'", label: "Red wine", iri: x("RedWine"), type: "class" } as const
const some = { text: "some", label: "some" }
