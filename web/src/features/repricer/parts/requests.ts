import { useRef, useState } from "react";
import { after } from "#core/api/after.ts";
import { isAbort } from "#core/api/api-error.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { useWrite, type WriteOptions } from "#ui/hooks/use-write.ts";
import { isOwnerOrAdmin } from "#ui/roles.ts";
import { tellFailure } from "#ui/status/failure-toasts.ts";
import { repricerErrorMessage } from "./error-message.ts";

export const useRepricerRole = () => ({ canWrite: isOwnerOrAdmin(useAuth().me?.role) });

/** Refetches everything that shows prices, even after an error. `fails` is the text for errors without a message. */
export const repricerWrite = (fails = "That didn't work") => ({
  refreshes: after.price,
  fails: (error: unknown) => repricerErrorMessage(error, fails),
});

export const useRepricerWrite = <Input = void, Answer = unknown>({
  fails,
  ...options
}: Omit<WriteOptions<Input, Answer>, "fails"> & { fails?: string }) =>
  useWrite<Input, Answer>({ ...repricerWrite(fails), ...options });

interface PreviewState<Input, Answer> {
  /** The latest response and its input. Both are kept while the next response loads, and if that request fails. */
  shown?: { input: Input; answer: Answer };
  pending?: boolean;
  error?: unknown;
}

/** For requests that don't change data, such as previews. Only the latest request's response or error is used. */
export function useRepricerPreview<Input extends object, Answer>(
  send: (input: Input) => Promise<Answer>,
  fails: string,
) {
  const [state, setState] = useState<PreviewState<Input, Answer>>({});
  const latest = useRef<Input>(undefined);
  const write = useWrite({ send, fails: false });

  function ask(input: Input) {
    latest.current = input;
    setState(({ shown }) => ({ shown, pending: true }));
    write.runAsync(input).then(
      (answer) => latest.current === input && setState({ shown: { input, answer } }),
      (error) => {
        if (latest.current !== input || isAbort(error)) return;
        tellFailure(error, repricerErrorMessage(error, fails));
        setState(({ shown }) => ({ shown, error }));
      },
    );
  }

  function drop() {
    latest.current = undefined;
    setState({});
  }

  return { ...state, ask, drop };
}
