/*
 * Turns received country and state text into codes, and codes into English names. A state is only
 * looked up for the country "US", so normalize the country first and pass on its result.
 */
import { COUNTRIES } from "../countries.ts";

/**
 * Also the list of accepted states: normalizeUsState returns only keys of this table, so DC and
 * the five territories count as states.
 */
export const US_STATE_NAMES: Readonly<Record<string, string>> = {
  AL: "Alabama",
  AK: "Alaska",
  AZ: "Arizona",
  AR: "Arkansas",
  CA: "California",
  CO: "Colorado",
  CT: "Connecticut",
  DE: "Delaware",
  FL: "Florida",
  GA: "Georgia",
  HI: "Hawaii",
  ID: "Idaho",
  IL: "Illinois",
  IN: "Indiana",
  IA: "Iowa",
  KS: "Kansas",
  KY: "Kentucky",
  LA: "Louisiana",
  ME: "Maine",
  MD: "Maryland",
  MA: "Massachusetts",
  MI: "Michigan",
  MN: "Minnesota",
  MS: "Mississippi",
  MO: "Missouri",
  MT: "Montana",
  NE: "Nebraska",
  NV: "Nevada",
  NH: "New Hampshire",
  NJ: "New Jersey",
  NM: "New Mexico",
  NY: "New York",
  NC: "North Carolina",
  ND: "North Dakota",
  OH: "Ohio",
  OK: "Oklahoma",
  OR: "Oregon",
  PA: "Pennsylvania",
  RI: "Rhode Island",
  SC: "South Carolina",
  SD: "South Dakota",
  TN: "Tennessee",
  TX: "Texas",
  UT: "Utah",
  VT: "Vermont",
  VA: "Virginia",
  WA: "Washington",
  WV: "West Virginia",
  WI: "Wisconsin",
  WY: "Wyoming",
  DC: "District of Columbia",
  PR: "Puerto Rico",
  GU: "Guam",
  VI: "U.S. Virgin Islands",
  AS: "American Samoa",
  MP: "Northern Mariana Islands",
};

type OptionalText = string | null | undefined;

/**
 * Checks the form, not whether the country exists: " de " gives "DE" and "USA" gives null, but
 * "XX" passes.
 */
export function normalizeCountryCode(text: OptionalText): string | null {
  const code = text?.trim().toUpperCase() ?? "";
  return /^[A-Z]{2}$/.test(code) ? code : null;
}

/** Returns the code of a US state, given its code or name. */
export function normalizeUsState(country: string | null, text: OptionalText): string | null {
  if (country !== "US" || !text) return null;
  const normalized = text.trim().toUpperCase();
  if (Object.hasOwn(US_STATE_NAMES, normalized)) return normalized;
  // Whole names only: "texas" finds TX, while "Tex." gives null.
  return (
    Object.keys(US_STATE_NAMES).find((code) => US_STATE_NAMES[code]!.toUpperCase() === normalized) ?? null
  );
}

const regionNames = new Intl.DisplayNames("en", { type: "region" });

export function countryDisplayName(code: string): string {
  const knownName = COUNTRIES.find((country) => country.code === code)?.name;
  if (knownName) return knownName;
  // Intl.DisplayNames throws a RangeError for malformed codes, so text that isn't already in
  // normal form skips it and is returned unchanged.
  const isCountryCode = normalizeCountryCode(code) === code;
  return (isCountryCode && regionNames.of(code)) || code;
}
