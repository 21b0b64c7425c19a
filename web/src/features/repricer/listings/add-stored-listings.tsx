/*
 * Renders a button that pulls stored listings into the repricer and reports how many were created.
 * A result of zero is explained in two ways, depending on whether the repricer already held
 * listings.
 */
import { RefreshCw } from "lucide-react";
import { toast } from "sonner";
import { repricerApi } from "#core/api/operations/repricer.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { useRepricerWrite } from "../parts/requests.ts";

interface AddStoredListingsProps {
  /** How many listings are already in the repricer. */
  existingCount: number;
  /**
   * Runs after each successful sync, including one that created 0, so the parent can tell "nothing
   * added" from "not run yet".
   */
  onAdded?: (created: number) => void;
}

export function AddStoredListingsButton({ existingCount, onAdded }: AddStoredListingsProps) {
  const sync = useRepricerWrite({
    key: ["repricer", "sync"],
    send: repricerApi.syncListings,
    // With `created` at 0, a positive `existingCount` means all are in already; otherwise there
    // was nothing to import from.
    onSuccess({ created }) {
      onAdded?.(created);
      if (created > 0) toast.success(`Added ${formatCount(created, "listing")} to the repricer.`);
      else if (existingCount > 0) toast("Every stored listing is already in the repricer.");
      else
        toast("There are no stored listings to add yet.", {
          description: "Import your Amazon listings or your Walmart items first.",
        });
    },
  });
  return (
    <Button
      variant="primary"
      size={existingCount > 0 ? undefined : "sm"}
      loading={sync.pending}
      disabled={sync.pending}
      onClick={() => sync.run()}
    >
      <RefreshCw aria-hidden="true" />
      Add stored listings
    </Button>
  );
}
