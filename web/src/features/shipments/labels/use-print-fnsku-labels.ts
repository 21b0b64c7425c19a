import { useLabelSettings } from "../preferences/use-shipment-settings.ts";
import type { FnskuLabel } from "./label-documents.ts";
import { printFnskuLabels } from "./print.ts";

/** Returns a function that prints FNSKU labels with the user's saved printer settings. */
export function usePrintFnskuLabels() {
  const settings = useLabelSettings().data;
  return (labels: readonly FnskuLabel[]) => printFnskuLabels(labels, settings);
}
