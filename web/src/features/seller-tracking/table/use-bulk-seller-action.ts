import { after, endpoints } from "#core/api/endpoints.ts";
import type { SellerBulkRequest, TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { aboutEntries } from "#core/api/write-line.ts";
import { sendSeen } from "#ui/form/read-then-write.ts";
import { countOf } from "#ui/format.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

/** What people have written about sellers, which goes with them. */
const notesOn = (sellers: readonly TrackedSeller[]) => ({
  sellers: sellers.map(({ id, display_name, tags, notes }) => ({ id, display_name, tags, notes })),
});

async function notesNow(seen: readonly TrackedSeller[]) {
  const ids = seen.map(({ id }) => id);
  const now = new Map(
    (await aboutEntries(ids, endpoints.trackedSellers)).map((seller) => [seller.id, seller]),
  );
  return notesOn(seen.map((seller) => now.get(seller.id) ?? seller));
}

/** One action at a time, for one seller or for many. */
export function useBulkSellerAction(onDone?: () => void) {
  const { run, runAsync, pending } = useWrite({
    send({ seen, ...request }: SellerBulkRequest & { seen?: readonly TrackedSeller[] }) {
      const send = () => endpoints.bulkSellers({ tags: [], ...request });
      return seen ? sendSeen(notesOn(seen), () => notesNow(seen), send) : send();
    },
    switches: ({ action }) => (action === "resume" ? "on" : action === "pause" ? "off" : undefined),
    refreshes: after.trackedSeller,
    says: ({ updated, removed }, { action }) =>
      action === "remove"
        ? `Stopped tracking ${countOf(removed, "seller")}`
        : `Updated ${countOf(updated, "seller")}`,
    fails: "Bulk action failed",
    onSuccess: onDone,
  });
  return {
    pending,
    run(request: SellerBulkRequest) {
      if (!pending) run(request);
    },
    remove: (seen: readonly TrackedSeller[]) =>
      runAsync({ ids: seen.map(({ id }) => id), action: "remove", seen }),
  };
}
