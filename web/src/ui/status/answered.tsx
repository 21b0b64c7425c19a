import type { UseQueryResult } from "@tanstack/react-query";
import type { ReactNode } from "react";
import { ErrorState } from "./states.tsx";

interface AnsweredProps<Answer> {
  query: UseQueryResult<Answer>;
  /** A name for the data in the error message, such as "your restock plan". */
  thing: string;
  loading: ReactNode;
  children: (answer: Answer) => ReactNode;
}

/** Shows a query's data once it has loaded. Until then, shows `loading`, or an error with a retry button. */
export function Answered<Answer>({ query, thing, loading, children }: AnsweredProps<Answer>) {
  if (query.data !== undefined) return children(query.data);
  return query.isError ? <ErrorState error={query.error} thing={thing} onRetry={query.refetch} /> : loading;
}
