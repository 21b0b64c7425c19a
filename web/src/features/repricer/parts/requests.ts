import { useRef, useState } from "react";
import { affectedBy } from "#core/api/affected-by.ts";
import { isAbortError } from "#core/api/api-error.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { isOwnerOrAdmin } from "#core/session/roles.ts";
import { useWrite, type WriteOptions } from "#ui/hooks/use-write.ts";
import { showErrorToast } from "#ui/status/failure-toasts.ts";
import { repricerErrorMessage } from "./error-message.ts";

export const useRepricerRole = () => ({ canWrite: isOwnerOrAdmin(useAuth().me?.role) });

/** Refetches everything that shows prices, even after an error. `errorMessage` is for errors without a message. */
export const getRepricerWriteOptions = (errorMessage = "That didn't work") => ({
  invalidates: affectedBy.price,
  errorMessage: (error: unknown) => repricerErrorMessage(error, errorMessage),
});

export const useRepricerWrite = <Input = void, Data = unknown>({
  errorMessage,
  ...options
}: Omit<WriteOptions<Input, Data>, "errorMessage"> & { errorMessage?: string }) =>
  useWrite<Input, Data>({ ...getRepricerWriteOptions(errorMessage), ...options });

interface PreviewState<Input, Output> {
  /** The latest response and its input. Both are kept while the next response loads, and if that request fails. */
  latest?: { input: Input; data: Output };
  pending?: boolean;
  error?: unknown;
}

/** For requests that don't change data, such as previews. Only the latest request's response or error is used. */
export function useRepricerPreview<Input extends object, Data>(
  send: (input: Input) => Promise<Data>,
  errorMessage: string,
) {
  const [state, setState] = useState<PreviewState<Input, Data>>({});
  const latestInput = useRef<Input>(undefined);
  const request = useWrite({ send, errorMessage: false });

  function loadPreview(input: Input) {
    latestInput.current = input;
    setState(({ latest }) => ({ latest, pending: true }));
    request.runAsync(input).then(
      (data) => latestInput.current === input && setState({ latest: { input, data } }),
      (error) => {
        if (latestInput.current !== input || isAbortError(error)) return;
        showErrorToast(error, repricerErrorMessage(error, errorMessage));
        setState(({ latest }) => ({ latest, error }));
      },
    );
  }

  function clearPreview() {
    latestInput.current = undefined;
    setState({});
  }

  return { ...state, load: loadPreview, clear: clearPreview };
}
