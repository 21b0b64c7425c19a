import { useQuery } from "@tanstack/react-query";
import { notesQuery } from "#core/api/queries.ts";

/** Returns the notes from the product's page, to show below other notes on the same product. */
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
