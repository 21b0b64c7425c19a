import { useQuery } from "@tanstack/react-query";
import { useState } from "react";

export interface Answer<Question, Data> {
  /** The latest response, and the inputs that it's for. */
  last?: { question: Question; data: Data };
  /** Whether the response for the current inputs is still missing. */
  outdated: boolean;
  fetching: boolean;
  error: unknown;
  retry: () => void;
}

/**
 * Sends a request whenever the inputs in `question` change. The last response stays until the next one arrives. Each
 * response is cached under its own inputs, so a late one is never shown for other inputs.
 */
export function useAnswer<Question, Data>(
  subject: string,
  question: Question | null,
  ask: (question: Question, signal: AbortSignal) => Promise<Data>,
): Answer<Question, Data> {
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ["calculator", subject, question],
    queryFn: ({ signal }) => ask(question!, signal),
    enabled: question !== null,
  });
  const [last, setLast] = useState<Answer<Question, Data>["last"]>();
  if (question && data !== undefined && data !== last?.data) setLast({ question, data });
  return { last, outdated: data === undefined, fetching: isFetching, error, retry: () => void refetch() };
}
