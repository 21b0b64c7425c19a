import { failureText, tellFailure } from "#ui/status/failure-toasts.ts";

/** Options for `useWrite` that show an error as a title with the service's message below it. */
export const failsUnder = (title: string) => ({
  fails: false as const,
  onError: (error: unknown) =>
    tellFailure(error, title, {
      id: title,
      description: failureText(error, "Something went wrong. Try again in a moment."),
    }),
});
