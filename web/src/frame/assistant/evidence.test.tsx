/*
 * Checks which links from an answer are accepted, how a lookup's arguments read as text, and when
 * the list of lookups starts open. The first two call plain functions, and the last one renders
 * the component and inspects its DOM.
 */
import { render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { AssistantToolUse } from "#core/api/records/assistant.ts";
import { LookupsDisclosure } from "./answer-evidence.tsx";
import { formatToolInput, safeAppLink } from "./evidence.ts";

// Browsers read both "//" and "/\" at the start as the beginning of another host, so a leading
// slash alone proves nothing. "/no/such/page" has only permitted characters and fails because it
// is no known page.
test.each([
  ["/leads?status=new&sort=roi", true],
  ["/research/B0TEST0001", true],
  ["//elsewhere/x", false],
  ["/\\elsewhere", false],
  ["https://elsewhere.example", false],
  ["javascript:alert(1)", false],
  ["leads", false],
  ["/leads#top", false],
  ["/leads list", false],
  ["/no/such/page", false],
  ["", false],
])("accepts %j as a link in an answer: %s", (href, leads) => {
  expect(safeAppLink(href)).toBe(leads ? href : null);
});

test("formats a lookup's arguments", () => {
  // Undefined and null are left out, but false is a real argument and must stay.
  const input = {
    asin: "B0TEST0001",
    days: 90,
    note: undefined,
    page: null,
    fields: ["roi", "bsr"],
    all: false,
  };
  expect(formatToolInput(input)).toBe('Asin: B0TEST0001, Days: 90, Fields: ["roi","bsr"], All: false');
});

test("the list of lookups starts open if one failed or was withheld", () => {
  const createTool = (changes: Partial<AssistantToolUse>) => {
    return { name: "lead_list", ok: false, withheld: false, proposed: false, ...changes };
  };
  const sources = [{ tool: "lead_list", label: "lead list", as_of: null, source: "workspace_db" }];
  const tools = [
    createTool({ ok: true }),
    createTool({ withheld: true }),
    createTool({}),
    createTool({ proposed: true }),
  ];
  const { container, rerender } = render(<LookupsDisclosure tools={tools} sources={sources} />);
  expect(container.querySelector("details")!.open).toBe(true);
  // The count is three listed lookups plus one source. The proposed lookup has not run, so it is
  // neither counted nor given a state.
  expect(container.querySelector("summary")!.textContent).toBe("Lookups and sources (4)");
  const states = [...container.querySelectorAll<HTMLElement>("[data-tool-state]")];
  expect(states.map(({ dataset }) => dataset.toolState)).toEqual(["ok", "withheld", "failed"]);
  expect(screen.getByText("Lead list", { selector: "[data-source=workspace] *" })).toBeTruthy();

  // The new key makes React mount a fresh component, so the list takes its initial state from the
  // new props instead of staying open.
  rerender(<LookupsDisclosure key="fine" tools={[createTool({ ok: true })]} sources={[]} />);
  expect(container.querySelector("details")!.open).toBe(false);
});
