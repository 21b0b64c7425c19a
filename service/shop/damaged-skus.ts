/** Whether a spreadsheet took a text for a large number, and kept its first digits alone. */
export const isShortened = (text = "") => /^\d([.,]\d+)?E\+\d+$/i.test(text);

/** "1-Mar", "01. Mrz", "Mar-25", "3/1/2025" or "2025-03-01". */
const DAY = /^(\d\d?[-. ]+\p{L}{3}|\p{L}{3}[- ]\d\d|\d\d?([./])\d\d?\2\d{2,4}|\d{4}-\d\d-\d\d)$/u;

/** Whether a spreadsheet may have made one of two SKUs of the other, taking it for a number or a day. */
export const isMadeOf = (one: string, other: string) =>
  Number(one) === Number(other) || DAY.test(one) || DAY.test(other);

/** Tells of a SKU that a spreadsheet took for a number: it loses its leading zeros, or all but its first digits. */
export function skuDamage(known: readonly string[]) {
  const names = new Set(known);
  const whole = new Map(known.map((sku) => [sku.replace(/^0+/, ""), sku]));
  return (sku = ""): string | undefined => {
    if (names.has(sku)) return;
    const meant = whole.get(sku);
    if (meant) return `You have no “${sku}”, but “${meant}”. Put its leading zeros back.`;
    if (isShortened(sku)) return `A spreadsheet shortened “${sku}”. Put the whole SKU back.`;
  };
}
