/*
 * Splits an answer into Markdown blocks and fills one element per block with DOM nodes made
 * outside React.
 */
import type { Token } from "marked"
import { memo, useCallback, useMemo } from "react"
import "./markdown.css"
import { blocksOf, renderBlock } from "./renderAssistantMarkdown.ts"

/** Shows what a model has written. */
export const MarkdownAnswer = memo(function MarkdownAnswer({ text }: { readonly text: string }) {
  const blocks = useMemo(() => blocksOf(text), [text])
  return (
    <div className="markdown">
      {blocks.map((block, index) => (
        <Block key={index} block={block} />
      ))}
    </div>
  )
})

/**
 * A longer text gives new token objects for old blocks too. Comparing their raw source lets
 * unchanged blocks keep their nodes, so only those whose text differs are rendered again.
 */
const Block = memo(
  function Block({ block }: { readonly block: Token }) {
    const fill = useCallback(
      (element: HTMLDivElement | null) => element?.replaceChildren(renderBlock(block)),
      [block],
    )
    return <div ref={fill} />
  },
  (before, after) => before.block.raw === after.block.raw,
)
