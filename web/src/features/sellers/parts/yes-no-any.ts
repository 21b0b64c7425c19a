/**
 * Converts between a three-way choice and a nullable boolean, where "any" corresponds to null.
 */
export type YesNoAny = "any" | "yes" | "no";

export const toBooleanOrNull = (choice: YesNoAny) => (choice === "any" ? null : choice === "yes");

export function toYesNoAny(value: boolean | null | undefined): YesNoAny {
  if (typeof value !== "boolean") return "any";
  return value ? "yes" : "no";
}
