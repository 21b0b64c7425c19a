import { useQuery } from "@tanstack/react-query";
import { notesQuery } from "#core/api/queries.ts";

/** For under other notes on a product: what the team noted on its page. */
export function useProductNotes(asin: string | null) {
  const { data: notes = [] } = useQuery({ ...notesQuery(asin ?? ""), enabled: asin !== null });
  return (
    notes.length > 0 && (
      <span className="wrap-anywhere line-clamp-4">
        Notes on the product's page: {notes.map(({ body }) => body).join(" · ")}
      </span>
    )
  );
}
