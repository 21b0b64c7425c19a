import { RefreshCw } from "lucide-react";
import { toast } from "sonner";
import { repricerApi } from "#core/api/operations/repricer.ts";
import { countOf } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { useRepricerWrite } from "../parts/requests.ts";

interface AddStoredListingsProps {
  /** How many listings are already in the repricer. */
  existing: number;
  onAdded?: (created: number) => void;
}

export function AddStoredListings({ existing, onAdded }: AddStoredListingsProps) {
  const sync = useRepricerWrite({
    key: ["repricer", "sync"],
    send: repricerApi.syncListings,
    onSuccess({ created }) {
      onAdded?.(created);
      if (created > 0) toast.success(`Added ${countOf(created, "listing")} to the repricer.`);
      else if (existing > 0) toast("Every stored listing is already in the repricer.");
      else
        toast("There are no stored listings to add yet.", {
          description: "Import your Amazon listings or your Walmart items first.",
        });
    },
  });
  return (
    <Button
      variant="primary"
      size={existing > 0 ? undefined : "sm"}
      loading={sync.pending}
      disabled={sync.pending}
      onClick={() => sync.run()}
    >
      <RefreshCw aria-hidden="true" />
      Add stored listings
    </Button>
  );
}
