// biome-ignore-all lint/suspicious/noArrayIndexKey: the parts of a text are never reordered
import { Fragment, type ReactNode } from "react";
import { mergeClasses } from "#ui/merge-classes.ts";

/** Matches the fields that an answer is based on, such as " [leads.summary.roi_pct, leads.count]". */
const CITATIONS = /(?<!\s)\s*\[[a-z_]+(?:\.[a-z\d_[\]]+)+(?:,\s*[a-z_]+(?:\.[a-z\d_]+)+)*\]/g;
const UNDERSCORED = /(^|[\s(])_([^_\r\n]+)_(?=$|[\s).,;:!?])/g;

/** Removes field references and the underscores of _emphasized_ text. */
export const stripAnswerCitations = (text: string): string =>
  text.replace(CITATIONS, "").replace(UNDERSCORED, "$1$2");

export type AnswerBlock = { type: "p"; lines: string[] } | { type: "ul"; items: string[] };

const BULLET = /^\s*[-*]\s+(.*)$/s;

export function parseAnswerBlocks(text: string): AnswerBlock[] {
  const lines = text
    .replaceAll("\r\n", "\n")
    .split("\n")
    .map((line) => line.trimEnd());
  const blocks: AnswerBlock[] = [];
  let currentBlock: AnswerBlock | undefined;
  for (const line of lines) {
    if (!line) {
      currentBlock = undefined;
      continue;
    }
    const item = BULLET.exec(line)?.[1];
    if (item === undefined) {
      if (currentBlock?.type !== "p") {
        currentBlock = { type: "p", lines: [] };
        blocks.push(currentBlock);
      }
      currentBlock.lines.push(line);
    } else {
      if (currentBlock?.type !== "ul") {
        currentBlock = { type: "ul", items: [] };
        blocks.push(currentBlock);
      }
      currentBlock.items.push(item);
    }
  }
  return blocks;
}

const EMPHASIS = /(\*\*[^*]+\*\*|`[^`]+`)/;

/** Formats the **bold** text and `code` in a line. */
export const renderInlineEmphasis = (line: string): ReactNode[] =>
  line.split(EMPHASIS).map((piece, index) => {
    // The matches are at the odd indexes.
    if (index % 2 === 0) return piece;
    if (piece.startsWith("`"))
      return (
        <code key={index} className="rounded-tag bg-well px-1 py-px font-mono text-[0.92em]">
          {piece.slice(1, -1)}
        </code>
      );
    return (
      <strong key={index} className="font-medium text-ink">
        {piece.slice(2, -2)}
      </strong>
    );
  });

interface AssistantAnswerTextProps {
  source: string;
  className?: string;
}

/** Renders an answer's paragraphs and lists. Any other markup is shown as plain text. */
export const AssistantAnswerText = ({ source, className }: AssistantAnswerTextProps) => (
  <div className={mergeClasses("grid gap-2.5 wrap-break-word text-copy text-ink leading-relaxed", className)}>
    {parseAnswerBlocks(source).map((block, blockIndex) =>
      block.type === "ul" ? (
        <ul key={blockIndex} className="grid list-disc gap-1 pl-4.5 marker:text-ink-3">
          {block.items.map((item, itemIndex) => (
            <li key={itemIndex}>{renderInlineEmphasis(item)}</li>
          ))}
        </ul>
      ) : (
        <p key={blockIndex}>
          {block.lines.map((line, lineIndex) => (
            <Fragment key={lineIndex}>
              {lineIndex > 0 && <br />}
              {renderInlineEmphasis(line)}
            </Fragment>
          ))}
        </p>
      ),
    )}
  </div>
);
