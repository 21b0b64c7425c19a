/*
 * Checks that theme names land in the right group: "text-caption" replaces the size "text-control"
 * but keeps the color "text-mist", and "hover:bg-well" survives "bg-panel".
 */
import { expect, test } from "vitest";
import { mergeClasses } from "./merge-classes.ts";

test.each([
  [["text-control text-mist", "text-caption"], "text-mist text-caption"],
  [["rounded-field", "rounded-card"], "rounded-card"],
  [["shadow-card", "shadow-pop"], "shadow-pop"],
  [["h-ctl px-3", "h-8"], "px-3 h-8"],
  [["hover:bg-well", "bg-panel"], "hover:bg-well bg-panel"],
  [["flex", false, "", undefined, null, "grow"], "flex grow"],
])("%j becomes %j", (classes, merged) => {
  expect(mergeClasses(...classes)).toBe(merged);
});
