import { useQuery } from "@tanstack/react-query";
import { useState } from "react";

export interface Calculation<RequestBody, Data> {
  /** The latest response, and the inputs that it's for. */
  lastResponse?: { request: RequestBody; data: Data };
  /** Whether the response for the current inputs is still missing. */
  isOutdated: boolean;
  isFetching: boolean;
  error: unknown;
  retry: () => void;
}

/**
 * Sends a request whenever the inputs in `request` change. The last response stays until the next one arrives. Each
 * response is cached under its own inputs, so a late one is never shown for other inputs.
 */
export function useCalculation<RequestBody, Data>(
  name: string,
  request: RequestBody | null,
  sendRequest: (body: RequestBody, signal: AbortSignal) => Promise<Data>,
): Calculation<RequestBody, Data> {
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ["calculator", name, request],
    queryFn: ({ signal }) => sendRequest(request!, signal),
    enabled: request !== null,
  });
  const [lastResponse, setLastResponse] = useState<Calculation<RequestBody, Data>["lastResponse"]>();
  if (request && data !== undefined && data !== lastResponse?.data) setLastResponse({ request, data });
  return { lastResponse, isOutdated: data === undefined, isFetching, error, retry: () => void refetch() };
}
