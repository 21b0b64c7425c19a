export type YesNoAny = "any" | "yes" | "no";

export const flagOf = (choice: YesNoAny) => (choice === "any" ? null : choice === "yes");
