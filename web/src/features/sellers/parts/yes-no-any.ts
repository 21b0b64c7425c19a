export type YesNoAny = "any" | "yes" | "no";

export const toBooleanOrNull = (choice: YesNoAny) => (choice === "any" ? null : choice === "yes");
