/**
 * Holds the fixed choices that shipment forms and cards offer, each pairing the value to store
 * with the text to show. The values are codes for Amazon's side and must stay exactly as they are,
 * while the labels can be reworded. getShortChoices turns a list into compact options and leaves
 * out entries whose short name is null: the eight box label formats become seven, without "2 per
 * A4 sheet".
 */
export const PREP_OWNERS = [
  { value: "SELLER", label: "Me (seller)", short: "Me" },
  { value: "AMAZON", label: "Amazon (fee; not in the US for labels)", short: "Amazon" },
  { value: "NONE", label: "None needed", short: "None" },
] as const;

export const BOX_CONTENT_SOURCES = [
  { value: "BOX_CONTENT_PROVIDED", label: "In the plan (recommended)", short: "sent with the plan" },
  { value: "BARCODE_2D", label: "2D barcode on each box", short: "2D barcode on each box" },
] as const;

/**
 * These entries have no short name, so the type of getShortChoices doesn't accept this list.
 */
export const SHIPMENT_MARKETPLACES = [
  { value: "ATVPDKIKX0DER", label: "United States (amazon.com)" },
  { value: "A2EUQ1WTGCTBG2", label: "Canada (amazon.ca)" },
  { value: "A1AM78C64UM0Y8", label: "Mexico (amazon.com.mx)" },
] as const;

/** Amazon's formats for box labels. A shipment's card only offers those with a short name. */
export const BOX_LABEL_PAGE_TYPES = [
  {
    value: "PackageLabel_Thermal_NonPCP",
    label: "Thermal 4″ × 6″ (your own carrier)",
    short: "Thermal 4″ × 6″ (own carrier)",
  },
  {
    value: "PackageLabel_Thermal",
    label: "Thermal 4″ × 6″ (Amazon-partnered UPS)",
    short: "Thermal 4″ × 6″ (partnered UPS)",
  },
  { value: "PackageLabel_Letter_6", label: "6 per US Letter sheet", short: "6 per Letter sheet" },
  { value: "PackageLabel_Letter_4", label: "4 per US Letter sheet", short: "4 per Letter sheet" },
  {
    value: "PackageLabel_Letter_2",
    label: "2 per US Letter sheet (partnered UPS)",
    short: "2 per Letter sheet",
  },
  { value: "PackageLabel_Plain_Paper", label: "1 per US Letter page", short: "1 per Letter page" },
  { value: "PackageLabel_A4_4", label: "4 per A4 sheet", short: "4 per A4 sheet" },
  { value: "PackageLabel_A4_2", label: "2 per A4 sheet", short: null },
] as const;

/**
 * Grouped by the name of the unit field, so a form can look up the choices with the same key that
 * it writes.
 */
export const BOX_UNITS = {
  dimension_unit: [
    { value: "IN", label: "in", long: "inches" },
    { value: "CM", label: "cm", long: "centimetres" },
  ],
  weight_unit: [
    { value: "LB", label: "lb", long: "pounds" },
    { value: "KG", label: "kg", long: "kilograms" },
  ],
} as const;

/** Returns the choices that have a short name, for places with little room. */
export const getShortChoices = <Value>(choices: readonly { value: Value; short: string | null }[]) =>
  choices.flatMap(({ value, short }) => (short ? [{ value, label: short }] : []));
