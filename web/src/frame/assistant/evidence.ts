/*
 * Prepares the evidence that comes with an answer for display: its sources, links, withheld items
 * and lookups. The functions hold no state and accept missing data where the response may lack it.
 * Links must pass safeAppLink, which tests the characters of the address first and then its path
 * against the application's pages.
 */
import type {
  AssistantLink,
  AssistantSource,
  AssistantToolUse,
  ChatAnswer,
  NotSharedItem,
} from "#core/api/records/assistant.ts";
import { isNavPath } from "#shared/app-routes.ts";
import { capitalize, formatDate, humanizeLabel } from "#shared/format.ts";

export interface AnswerEvidence {
  sources: AssistantSource[];
  links: AssistantLink[];
  notShared: NotSharedItem[];
}

export function answerEvidenceOf(meta: ChatAnswer | null | undefined): AnswerEvidence | null {
  // The presence of a key counts, not its content: an answer with an empty list of links still has
  // evidence, and the lists it lacks become empty.
  const hasEvidence = meta && ("sources" in meta || "links" in meta || "not_shared" in meta);
  if (!hasEvidence) return null;
  return { sources: meta.sources ?? [], links: meta.links ?? [], notShared: meta.not_shared ?? [] };
}

/**
 * The first slash must not be followed by another. Colons, backslashes, hashes and spaces are not
 * in the permitted set, so schemes and fragments fail here.
 */
const PLAIN_PATH = /^\/(?!\/)[\w/?=&%.-]*$/;

/** Returns a link from an answer if it leads to a page of the application, or else null. */
export const safeAppLink = (href: string | null | undefined): string | null =>
  href && PLAIN_PATH.test(href) && isNavPath(href.split("?", 1)[0]) ? href : null;

export const filterSafeLinks = <Item extends AssistantLink>(
  items: readonly Item[] | null | undefined,
): Item[] => items?.filter(({ href }) => safeAppLink(href)) ?? [];

/** Formats the arguments of a lookup, such as "Asin: B0TEST0001, Days: 90". */
export const formatToolInput = (input: Record<string, unknown> | null | undefined): string =>
  Object.entries(input ?? {})
    .filter(([, value]) => value !== undefined && value !== null && value !== "")
    .map(([key, value]) => {
      // String() would turn an object into "[object Object]", so objects and arrays are written as
      // JSON.
      const text = typeof value === "object" ? JSON.stringify(value) : String(value);
      return `${humanizeLabel(key)}: ${text}`;
    })
    .join(", ");

export const getToolState = ({ ok, withheld }: AssistantToolUse): "ok" | "withheld" | "failed" => {
  // This is tested first because a withheld lookup can also have ok set to false, and would
  // otherwise be shown as failed.
  if (withheld) return "withheld";
  return ok ? "ok" : "failed";
};

export const isAmazonSource = ({ source }: AssistantSource): boolean => source?.startsWith("amazon") ?? false;

export function assistantSourceLabel({ label, as_of }: AssistantSource): string {
  const date = formatDate(as_of);
  return capitalize(label) + (date ? ` · as of ${date}` : "");
}
