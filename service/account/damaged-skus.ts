/** Whether a spreadsheet took a text for a large number, and kept its first digits alone. */
export const isShortened = (text = "") => /^\d([.,]\d+)?E\+\d+$/i.test(text);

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
