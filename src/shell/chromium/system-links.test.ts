/*
 * Checks the two layers of escaping in a desktop entry's command, where one backslash in a path
 * becomes four. The plain `x` shows that words are quoted separately.
 */
import { expect, test } from "vitest";
import { formatCommand } from "./system-links.ts";

test.each([
  ["/opt/zanquill/zanquill", "/opt/zanquill/zanquill"],
  ["/home/jörg/100%", "/home/jörg/100%%"],
  ["/My Programs/node", '"/My Programs/node"'],
  ["/a$b", String.raw`"/a\\$b"`],
  [String.raw`/a\b`, String.raw`"/a\\\\b"`],
])("a desktop entry contains %s as %s", (word, written) => {
  expect(formatCommand([word, "x"])).toBe(`${written} x`);
});
