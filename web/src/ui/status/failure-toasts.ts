import { toast } from "sonner";
import { isApiError } from "#core/api/api-error.ts";
import { createStore } from "#core/page/store.ts";
import { createSeatStore } from "#core/session/seat-store.ts";

/** The service's message, or `otherwise` for a failure that brings none. */
export const failureText = (error: unknown, otherwise = "Something went wrong") =>
  isApiError(error) ? error.message : otherwise;

/** A `fails` with these words for every failure but a missing right, which no second try would mend. */
export const unlessForbidden = (words: string) => (error: unknown) =>
  isApiError(error) && error.kind === "forbidden" ? error.message : words;

/** By a toast's id, the failure that it tells of now. */
const told = createStore<Record<string, unknown>>({});

/** The same failure shows once, however often it happens and whoever words it. */
export function tellFailure(
  error: unknown,
  words = failureText(error),
  {
    id = `mutation-error:${failureText(error, words)}`,
    description,
  }: { id?: string; description?: string } = {},
): void {
  told.set({ ...told.get(), [id]: error });
  toast.error(words, description ? { id, description } : { id });
}

/** The toast of an answer that may be a refusal, such as Amazon's. An error stays until the next answer on its `topic`. */
export function tellOutcome(
  topic: string,
  kind: "success" | "info" | "warning" | "error",
  words: string,
  description?: string,
): void {
  const id = `outcome:${topic}`;
  if (kind !== "error") toast.dismiss(id);
  toast[kind](words, kind === "error" ? { id, description } : { description });
}

/** Closes the toasts of failures that a later try has overtaken. */
export function withdrawFailures(errors: readonly unknown[]): void {
  for (const [id, error] of Object.entries(told.get())) if (errors.includes(error)) toast.dismiss(id);
}

/** The kinds of edits that wait for the service, once that was told. */
const waiting = createSeatStore<readonly string[]>([]);

/**
 * For edits that are sent again by themselves: one message stands for all of a kind until none waits any more. Whoever
 * closes it isn't told anew with every try.
 */
export function tellWaiting(kind: string, words: string): void {
  if (waiting.get().includes(kind)) return;
  waiting.set([...waiting.get(), kind]);
  toast.error(words, { id: `waiting:${kind}` });
}

export function endWaiting(kind: string): void {
  waiting.set(waiting.get().filter((other) => other !== kind));
  toast.dismiss(`waiting:${kind}`);
}
