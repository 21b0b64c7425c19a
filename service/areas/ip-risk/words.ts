import { formatDecimal } from "#shared/format.ts";

const DATE = new Intl.DateTimeFormat("en-US", { dateStyle: "medium", timeZone: "UTC" });

export const dateText = (at: number) => DATE.format(at);

export const percentText = (percent: number) => `${formatDecimal(percent, 0)}%`;

/** Returns the texts whose conditions are met. */
export const those = (...texts: (string | false | undefined)[]) =>
  texts.filter((text) => typeof text === "string");
