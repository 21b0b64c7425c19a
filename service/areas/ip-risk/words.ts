/*
 * Turns timestamps into UTC dates, whatever the server's time zone, and percentages into text.
 * Drops false or undefined texts but keeps empty strings.
 */
import { formatDecimal } from "#shared/format.ts";

const DATE = new Intl.DateTimeFormat("en-US", { dateStyle: "medium", timeZone: "UTC" });

export const formatDate = (at: number) => DATE.format(at);

export const formatPercentage = (percent: number) => `${formatDecimal(percent, 0)}%`;

/** Returns the texts whose conditions are met. */
export const filterTexts = (...texts: (string | false | undefined)[]) =>
  texts.filter((text) => typeof text === "string");
