import { toast } from "sonner";
import { isApiError } from "#core/api/api-error.ts";
import { createStore } from "#core/page/store.ts";
import { createSeatStore } from "#core/session/seat-store.ts";

/** Returns the service's message, or `otherwise` if there is none. */
export const failureText = (error: unknown, otherwise = "Something went wrong") =>
  isApiError(error) ? error.message : otherwise;

/**
 * Creates a `fails` option that always shows these words, unless the user lacks permission. In that case, it shows the
 * service's message, because trying again wouldn't help.
 */
export const unlessForbidden = (words: string) => (error: unknown) =>
  isApiError(error) && error.kind === "forbidden" ? error.message : words;

/** The error that each toast is about, by the toast's id. */
const told = createStore<Record<string, unknown>>({});

/** Shows a toast about an error. If the same error happens again, there is still only one toast. */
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

/**
 * Shows a toast with the outcome of a request, for example whether Amazon accepted or rejected it. An error toast stays
 * until the next outcome for the same `topic`.
 */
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

/** Closes the toasts about these errors, because a later attempt has made them obsolete. */
export function withdrawFailures(errors: readonly unknown[]): void {
  for (const [id, error] of Object.entries(told.get())) if (errors.includes(error)) toast.dismiss(id);
}

/** The kinds of unsent edits that a toast has already mentioned. */
const waiting = createSeatStore<readonly string[]>([]);

/**
 * Tells the user that edits couldn't be saved yet and will be sent again automatically. There is only one toast for
 * each kind of edit. If the user closes it, the next failed attempt doesn't show it again. Call `endWaiting` once all
 * edits of this kind are saved.
 */
export function tellWaiting(kind: string, words: string): void {
  if (waiting.get().includes(kind)) return;
  waiting.set([...waiting.get(), kind]);
  toast.error(words, {
    id: `waiting:${kind}`,
    description: "Zanquill keeps your changes and tries again automatically.",
  });
}

export function endWaiting(kind: string): void {
  waiting.set(waiting.get().filter((other) => other !== kind));
  toast.dismiss(`waiting:${kind}`);
}
