import { getServiceMessage, showErrorToast } from "#ui/status/failure-toasts.ts";

/** Options for `useWrite` that show an error as a title with the service's message below it. */
export const createErrorToastOptions = (title: string) => ({
  errorMessage: false as const,
  onError: (error: unknown) =>
    showErrorToast(error, title, {
      id: title,
      description: getServiceMessage(error, "Something went wrong. Try again in a moment."),
    }),
});
