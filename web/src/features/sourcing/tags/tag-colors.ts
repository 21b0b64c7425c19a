export const LEAD_TAG_COLORS = [
  { value: "teal", label: "Teal", hex: "#4fb3a9" },
  { value: "blue", label: "Blue", hex: "#7da2e8" },
  { value: "violet", label: "Violet", hex: "#b48ee0" },
  { value: "rose", label: "Rose", hex: "#e07a8b" },
  { value: "amber", label: "Amber", hex: "#e0a458" },
  { value: "lime", label: "Lime", hex: "#a6c96a" },
  { value: "cyan", label: "Cyan", hex: "#5ec4d8" },
  { value: "orange", label: "Orange", hex: "#e8895a" },
  { value: "slate", label: "Slate", hex: "#a3abb5" },
  { value: "pink", label: "Pink", hex: "#d98cb3" },
] as const;

/** A name always gets the same color, regardless of case. */
export function defaultTagColor(name: string) {
  let hash = 0;
  for (const character of name.toLowerCase()) hash = (hash * 31 + character.charCodeAt(0)) >>> 0;
  return LEAD_TAG_COLORS[hash % LEAD_TAG_COLORS.length]!;
}

/** Returns a tag's color from the palette, or undefined if it has a custom color. */
export const findPaletteColor = (color: string | null | undefined, name: string) =>
  /^#[\da-f]{6}$/i.test(color ?? "")
    ? undefined
    : (LEAD_TAG_COLORS.find(({ value }) => value === color?.toLowerCase()) ?? defaultTagColor(name));

export const leadTagColor = (color: string | null | undefined, name: string): string =>
  findPaletteColor(color, name)?.hex ?? String(color);
