/*
 * Tests how an answer's raw text is stripped, split into blocks and turned into markup, and how an
 * engine's name is described. Stripping is tested separately because the component doesn't do it:
 * it renders the source it gets.
 */
import { render } from "@testing-library/react";
import { expect, test } from "vitest";
import { AssistantAnswerText, parseAnswerBlocks, stripAnswerCitations } from "./answer-text.tsx";
import { describeAssistantEngine } from "./engine-badge.tsx";

// An index such as items[0] is only accepted in the first path of a reference, so the third row
// stays as it is. The last row has to finish quickly: a match can't start in the middle of a run
// of spaces, which keeps 200,000 of them from being scanned again from each position.
test.each([
  ["It is 42% [leads.summary.roi_pct].", "It is 42%."],
  ["Two\n [leads.items[0].roi, leads.count] of them", "Two of them"],
  ["[leads.count, leads.items[0].roi]", "[leads.count, leads.items[0].roi]"],
  ["[Leads.count] [leads]", "[Leads.count] [leads]"],
  ["a _fine_ day (_really_), roi_pct and _open", "a fine day (really), roi_pct and _open"],
  [`x${" ".repeat(200_000)}y`, `x${" ".repeat(200_000)}y`],
])("removes field references and underscores (%#)", (text, stripped) => {
  expect(stripAnswerCitations(text)).toBe(stripped);
});

test("splits lines into paragraphs and lists", () => {
  // A list item ends a paragraph even without an empty line between them, and several empty lines
  // add no empty block. The lone "-" is text, because a bullet needs a space and the end of each
  // line is trimmed first.
  expect(parseAnswerBlocks("Intro\r\n- one\n  * two\nEnd\n\n\n  Last \n-\n")).toEqual([
    { type: "p", lines: ["Intro"] },
    { type: "ul", items: ["one", "two"] },
    { type: "p", lines: ["End"] },
    { type: "p", lines: ["  Last", "-"] },
  ]);
});

test("formats only bold text and code", () => {
  const source = "**Now** `a*b` **a*b** <img src=x> [go](https://x.example)\nnext **";
  const { container } = render(<AssistantAnswerText source={source} />);
  // Classes are removed so that styling changes don't break the test. Bold text can't contain an
  // asterisk, so **a*b** stays as typed, as does the unclosed ** at the end.
  expect(container.querySelector("p")!.innerHTML.replace(/ class="[^"]*"/g, "")).toBe(
    "<strong>Now</strong> <code>a*b</code> **a*b** &lt;img src=x&gt; [go](https://x.example)<br>next **",
  );
});

// The built-in name has to match exactly: with a capital D it is an unknown engine that is shown
// under its own name.
test.each([
  [
    "Bedrock: eu.vendor.chat-model:0",
    "bedrock",
    "Amazon Bedrock · vendor.chat-model",
    "eu.vendor.chat-model:0",
  ],
  ["bedrock", "bedrock", "Amazon Bedrock", null],
  ["deterministic", "builtin", "Built-in assistant", null],
  ["Deterministic", "unknown", "Deterministic", null],
  [" ", "unknown", "Unknown engine", null],
])("describes the engine %j as %s", (engine, kind, label, model) => {
  expect(describeAssistantEngine(engine)).toEqual({ kind, label, model });
});
