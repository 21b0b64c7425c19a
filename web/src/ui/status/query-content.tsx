import type { UseQueryResult } from "@tanstack/react-query";
import type { ReactNode } from "react";
import { ErrorState } from "./states.tsx";

interface QueryContentProps<QueryData> {
  query: UseQueryResult<QueryData>;
  /** A name for the data in the error message, such as "your restock plan". */
  dataName: string;
  loading: ReactNode;
  children: (data: QueryData) => ReactNode;
}

/** Shows a query's data once it has loaded. Until then, shows `loading`, or an error with a retry button. */
export function QueryContent<Data>({ query, dataName, loading, children }: QueryContentProps<Data>) {
  if (query.data !== undefined) return children(query.data);
  return query.isError ? (
    <ErrorState error={query.error} dataName={dataName} onRetry={query.refetch} />
  ) : (
    loading
  );
}
