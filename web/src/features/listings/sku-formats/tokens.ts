/**
 * Defines the tokens that a SKU pattern can contain and inserts them into a pattern, keeping it
 * within the maximum length.
 */
export const MAX_PATTERN_LENGTH = 200;

export const SKU_TEMPLATE_TOKENS = [
  { token: "{ASIN}", help: "The ASIN" },
  { token: "{COND}", help: "Condition code (NEW, ULN, UVG, UG, UA…)" },
  { token: "{FC}", help: "FBA or FBM" },
  { token: "{DATE:YYMMDD}", help: "Today (YYYY, YY, MM, DD)" },
  { token: "{COST}", help: "Unit cost, e.g. 12.50 ({COST:CENTS} → 1250)" },
  { token: "{SUPPLIER}", help: "Supplier name, letters/digits, max 12" },
  { token: "{SEQ}", help: "Next number of this template ({SEQ:5} pads to 5)" },
  { token: "{RANDOM4}", help: "4 random letters/digits ({RANDOM2}–{RANDOM8})" },
];

/** Replaces the selection with a token, and returns the new cursor position. */
export function insertToken(pattern: string, token: string, start = pattern.length, end = start) {
  // Both values are capped at the same length, so the cursor can't end up past the text. Inserting
  // "{FC}" at 2 in "A--Z" gives "A-{FC}-Z" with the cursor at 6.
  return {
    pattern: (pattern.slice(0, start) + token + pattern.slice(end)).slice(0, MAX_PATTERN_LENGTH),
    cursor: Math.min(start + token.length, MAX_PATTERN_LENGTH),
  };
}
