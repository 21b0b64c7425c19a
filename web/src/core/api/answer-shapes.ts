import { ApiError, isRecord } from "./api-error.ts";

/** Whether a value can be the answer at all. Its members aren't looked into. */
export type Shape = (answer: unknown) => boolean;

export const aRecord: Shape = (answer) => isRecord(answer) && Object.keys(answer).length > 0;
export const aList: Shape = (answer) => Array.isArray(answer) && !answer.includes(null);
export const anything: Shape = () => true;

function membersOf(answer: unknown): string[] {
  const record = Array.isArray(answer) ? answer[0] : answer;
  return isRecord(record) ? Object.keys(record) : [];
}

/**
 * Remembers the members of what each path has answered. An answer that has none of them would break a page that
 * somebody works in, so it is believed only when the next one is like it.
 */
export function createSeenShapes() {
  const seen = new Map<string, { believed: string[]; doubted?: string[] }>();
  return {
    believes(path: string, answer: unknown): boolean {
      const members = membersOf(answer);
      if (members.length === 0) return true;
      const { believed = members, doubted = [] } = seen.get(path) ?? {};
      const isKnown = members.some((name) => believed.includes(name) || doubted.includes(name));
      seen.set(path, isKnown ? { believed: members } : { believed, doubted: members });
      return isKnown;
    },
  };
}

/** The path of a verb that wants a record. With any other type of answer the compiler names the verb to take. */
export type RecordPath<Answer> = [Answer] extends [readonly unknown[]]
  ? "A list is read with apiClient.list or apiClient.postList."
  : [Answer] extends [object]
    ? Record<never, never> extends Answer
      ? "An answer that may be empty is read with apiClient.send."
      : string
    : "Name the record that is answered, or take apiClient.send.";

export const unreadableAnswer = (status: number, retryable: boolean) =>
  new ApiError(
    "server",
    status,
    "Zanquill couldn't read the API's answer. Try again shortly; if it keeps happening, contact support.",
    { detail: { code: "unreadable_response", retryable } },
  );
