import { z } from "zod";
import { refuseField } from "./refusal.ts";

const limit = (most: number, usual: number) => z.coerce.number().int().min(1).max(most).default(usual);

/** The query values of a list that is read by position. */
const pageQuery = z.object({
  limit: limit(500, 50),
  offset: z.coerce.number().int().min(0).default(0),
});

export const page = <T>(all: readonly T[], { limit, offset }: z.output<typeof pageQuery>) => ({
  items: all.slice(offset, offset + limit),
  total: all.length,
});

/** The query values of a list that grows at its top while it is read. */
export const cursorQuery = z.object({ limit: limit(200, 50), cursor: z.string().optional() });

/** The items after the one that the cursor names. */
export function cursorPage<T extends { id: string }>(
  all: readonly T[],
  { limit, cursor }: z.output<typeof cursorQuery>,
): { items: T[]; next_cursor: string | null } {
  const start = cursor === undefined ? 0 : all.findIndex(({ id }) => id === cursor) + 1;
  if (cursor !== undefined && start === 0) refuseField("query", "cursor", "This cursor has expired");
  const items = all.slice(start, start + limit);
  return { items, next_cursor: start + limit < all.length ? items.at(-1)!.id : null };
}
