import { useLabelSettings } from "../preferences/use-shipment-settings.ts";
import type { FnskuLabel } from "./label-documents.ts";
import { printFnskuLabels } from "./print.ts";

/** Prints with the user's saved label printer settings. */
export function usePrintFnskuLabels() {
  const settings = useLabelSettings().data;
  return (labels: readonly FnskuLabel[]) => printFnskuLabels(labels, settings);
}
