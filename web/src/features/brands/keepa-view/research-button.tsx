/*
 * Starts Keepa research for a brand and shows the estimated token cost when the discovery status
 * supplies one.
 */
import { RefreshCw } from "lucide-react";
import { useDiscoveryStatus } from "#features/sellers/use-discovery-status.ts";
import { Button } from "#ui/controls/button.tsx";
import type { KeepaBrandResearch } from "../parts/use-keepa-brand-research.ts";

interface KeepaBrandResearchButtonProps {
  brand: string;
  label: string;
  research: KeepaBrandResearch;
}

export function KeepaBrandResearchButton({
  brand,
  label,
  research: { run, isRunning },
}: KeepaBrandResearchButtonProps) {
  // Undefined while there is no status. The `typeof` test then drops the estimate, yet would still
  // show a cost of 0.
  const estimate = useDiscoveryStatus().status?.costs.brand_research;
  // Asked per brand, so a run for another brand doesn't by itself block this button.
  const isPending = isRunning(brand);
  return (
    <Button variant="keepa" loading={isPending} disabled={isPending} onClick={() => void run(brand)}>
      <RefreshCw aria-hidden="true" />
      {label}{" "}
      {typeof estimate === "number" && (
        <span className="font-normal text-ink-2 text-meta">(~{estimate} tokens)</span>
      )}
    </Button>
  );
}
