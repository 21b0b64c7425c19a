/*
 * Offers the way into the Keepa report sheet for an ASIN, depending on whether Keepa is connected.
 */
import { ChartLine } from "lucide-react";
import { openKeepaSheet } from "#features/keepa/keepa-sheet-store.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { usePlaneStatus } from "#ui/product/data-plane.tsx";

/** Use `quiet` for a smaller button next to others. */
export function KeepaReportButton({ asin, quiet = false }: { asin: string; quiet?: boolean }) {
  const { keepa } = usePlaneStatus();
  // When Keepa is off, a link to the integrations page replaces the button. Any other status gets
  // the button, disabled during "checking" so that the sheet can't be opened before the status is
  // known.
  if (keepa === "off") {
    return (
      <Link
        href="/integrations"
        className="rounded-tag text-ink-3 text-label underline decoration-current/40 underline-offset-3 hover:text-ink"
      >
        Keepa report: Keepa is off · connect it in Integrations
      </Link>
    );
  }
  return (
    <Button
      type="button"
      variant={quiet ? "ghost" : "keepa"}
      size={quiet ? "sm" : "md"}
      disabled={keepa === "checking"}
      onClick={() => openKeepaSheet(asin)}
    >
      <ChartLine aria-hidden="true" />
      Open Keepa report
    </Button>
  );
}
