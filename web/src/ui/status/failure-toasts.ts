import { toast } from "sonner";
import { isApiError } from "#core/api/api-error.ts";
import { createStore } from "#core/page/store.ts";
import { createWorkspaceStore } from "#core/session/workspace-store.ts";

/** Returns the service's message, or `fallback` if there is none. */
export const getServiceMessage = (error: unknown, fallback = "Something went wrong") =>
  isApiError(error) ? error.message : fallback;

/**
 * Creates an `errorMessage` that always shows this text, unless the user lacks permission. In that case, it shows the
 * service's message, because trying again wouldn't help.
 */
export const messageUnlessForbidden = (message: string) => (error: unknown) =>
  isApiError(error) && error.kind === "forbidden" ? error.message : message;

/** The error that each toast is about, by the toast's id. */
const errorByToastId = createStore<Record<string, unknown>>({});

/** Shows a toast about an error. If the same error happens again, there is still only one toast. */
export function showErrorToast(
  error: unknown,
  message = getServiceMessage(error),
  {
    id = `mutation-error:${getServiceMessage(error, message)}`,
    description,
  }: { id?: string; description?: string } = {},
): void {
  errorByToastId.set({ ...errorByToastId.get(), [id]: error });
  toast.error(message, description ? { id, description } : { id });
}

/**
 * Shows a toast with the outcome of a request, for example whether Amazon accepted or rejected it. An error toast stays
 * until the next outcome for the same `topic`.
 */
export function showOutcomeToast(
  topic: string,
  kind: "success" | "info" | "warning" | "error",
  message: string,
  description?: string,
): void {
  const id = `outcome:${topic}`;
  if (kind !== "error") toast.dismiss(id);
  toast[kind](message, kind === "error" ? { id, description } : { description });
}

/** Closes the toasts about these errors, because a later attempt has made them obsolete. */
export function dismissErrorToasts(errors: readonly unknown[]): void {
  for (const [id, error] of Object.entries(errorByToastId.get()))
    if (errors.includes(error)) toast.dismiss(id);
}

/** The kinds of unsent edits that a toast has already mentioned. */
const announcedKinds = createWorkspaceStore<readonly string[]>([]);

/**
 * Tells the user that edits couldn't be saved yet and will be sent again automatically. There is only one toast for
 * each kind of edit. If the user closes it, the next failed attempt doesn't show it again. Call `dismissUnsentToast`
 * once all edits of this kind are saved.
 */
export function showUnsentToast(kind: string, message: string): void {
  if (announcedKinds.get().includes(kind)) return;
  announcedKinds.set([...announcedKinds.get(), kind]);
  toast.error(message, {
    id: `waiting:${kind}`,
    description: "Zanquill keeps your changes and tries again automatically.",
  });
}

export function dismissUnsentToast(kind: string): void {
  announcedKinds.set(announcedKinds.get().filter((other) => other !== kind));
  toast.dismiss(`waiting:${kind}`);
}
