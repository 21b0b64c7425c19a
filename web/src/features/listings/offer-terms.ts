/*
 * Holds the condition, prep and format terms that offers share, and the patterns that typed text
 * has to match. The patterns are anchored at both ends and tolerate no surrounding spaces.
 * `normalizeAsin` therefore trims and uppercases before it tests, while code that uses a pattern
 * directly has to clean the text itself.
 */
import { findOptionLabel } from "#ui/controls/select-options.ts";

/** `code` replaces {COND} in a SKU format. */
export const OFFER_CONDITIONS = [
  { value: "new_new", label: "New", code: "NEW" },
  { value: "new_open_box", label: "New – Open Box", code: "NOB" },
  { value: "new_oem", label: "New – OEM", code: "OEM" },
  { value: "refurbished_refurbished", label: "Refurbished", code: "RF" },
  { value: "used_like_new", label: "Used – Like New", code: "ULN" },
  { value: "used_very_good", label: "Used – Very Good", code: "UVG" },
  { value: "used_good", label: "Used – Good", code: "UG" },
  { value: "used_acceptable", label: "Used – Acceptable", code: "UA" },
  { value: "collectible_like_new", label: "Collectible – Like New", code: "CLN" },
  { value: "collectible_very_good", label: "Collectible – Very Good", code: "CVG" },
  { value: "collectible_good", label: "Collectible – Good", code: "CG" },
  { value: "collectible_acceptable", label: "Collectible – Acceptable", code: "CA" },
  { value: "club_club", label: "Club", code: "CLUB" },
];

/**
 * A code that isn't in the list is shown as it is. Null and empty text give "Unknown".
 */
export const conditionLabel = (condition: string | null | undefined) =>
  findOptionLabel(OFFER_CONDITIONS, condition) ?? (condition || "Unknown");

/** Returns the condition only if it isn't new, for lists that mostly contain new products. */
export const getUsedConditionLabel = (condition: string | null | undefined) =>
  condition && condition !== "new_new" ? conditionLabel(condition) : undefined;

export const PREP_CATEGORIES = [
  "NONE",
  "ADULT",
  "BABY",
  "FC_PROVIDED",
  "FRAGILE",
  "GRANULAR",
  "HANGER",
  "LIQUID",
  "PERFORATED",
  "SET",
  "SHARP",
  "SMALL",
  "TEXTILE",
  "UNKNOWN",
];

export const PREP_TYPES = [
  "ITEM_NO_PREP",
  "ITEM_BLACK_SHRINKWRAP",
  "ITEM_BLANKSTK",
  "ITEM_BOXING",
  "ITEM_BUBBLEWRAP",
  "ITEM_CAP_SEALING",
  "ITEM_DEBUNDLE",
  "ITEM_HANG_GARMENT",
  "ITEM_LABELING",
  "ITEM_POLYBAGGING",
  "ITEM_RMOVHANG",
  "ITEM_SETCREAT",
  "ITEM_SETSTK",
  "ITEM_SIOC",
  "ITEM_SUFFOSTK",
  "ITEM_TAPING",
];

/** For books, the ASIN is the ISBN-10. */
export const ASIN_PATTERN = /^(B0[A-Z0-9]{8}|\d{9}[\dX])$/;
/**
 * One letter or digit, optionally followed by up to 38 inner characters and a closing letter or
 * digit. "a" passes, but "a-" fails on its last character.
 */
export const SKU_PATTERN = /^[A-Za-z0-9]([\w.-]{0,38}[A-Za-z0-9])?$/;
/**
 * Has to agree with SKU_PATTERN, which allows 1 + 38 + 1 characters.
 */
export const MAX_SKU_LENGTH = 40;
/**
 * The largest amount is 999999.99. "1." fails because a point needs a digit after it, and signs
 * and exponents don't match.
 */
export const MONEY_PATTERN = /^\d{1,6}(\.\d{1,2})?$/;

/** The SKU format for workspaces that haven't created one. */
export const BUILTIN_SKU_FORMAT = "{ASIN}-{COND}-{FC}-{RANDOM4}";

/**
 * Only the form is checked, not an ISBN's check digit. " b0abc12345 " gives "B0ABC12345"; null,
 * blank or other text gives null.
 */
export function normalizeAsin(text: string | null | undefined): string | null {
  const asin = text?.trim().toUpperCase() ?? "";
  return ASIN_PATTERN.test(asin) ? asin : null;
}
