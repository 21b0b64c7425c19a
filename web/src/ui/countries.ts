/**
 * Holds the fixed list of countries that a select offers, and extends it when a stored code is
 * missing from it, so that the select can still show the stored value.
 */
export interface Country {
  code: string;
  name: string;
}

export const COUNTRIES: readonly Country[] = [
  { code: "US", name: "United States" },
  { code: "CA", name: "Canada" },
  { code: "MX", name: "Mexico" },
  { code: "BR", name: "Brazil" },
  { code: "GB", name: "United Kingdom" },
  { code: "IE", name: "Ireland" },
  { code: "DE", name: "Germany" },
  { code: "FR", name: "France" },
  { code: "IT", name: "Italy" },
  { code: "ES", name: "Spain" },
  { code: "NL", name: "Netherlands" },
  { code: "BE", name: "Belgium" },
  { code: "SE", name: "Sweden" },
  { code: "PL", name: "Poland" },
  { code: "CN", name: "China" },
  { code: "HK", name: "Hong Kong" },
  { code: "TW", name: "Taiwan" },
  { code: "IN", name: "India" },
  { code: "JP", name: "Japan" },
  { code: "KR", name: "South Korea" },
  { code: "VN", name: "Vietnam" },
  { code: "AU", name: "Australia" },
];

/** Returns the options for a select. If the stored country isn't one of them, it is added. */
export function countryOptions(storedCode: string | null | undefined): readonly Country[] {
  const code = (storedCode ?? "").toUpperCase();
  // Null, undefined and "" return the shared list itself, and so does "us", which matches after it
  // becomes "US".
  if (!code || COUNTRIES.some((country) => country.code === code)) return COUNTRIES;
  // "ch" adds an entry with "CH" as both code and name. The copy leaves the shared list unchanged.
  return [...COUNTRIES, { code, name: code }];
}
