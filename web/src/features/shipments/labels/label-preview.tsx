import type { LabelSettings } from "#core/api/records/shipments.ts";
import { Callout } from "#ui/status/callout.tsx";
import { findLabelStock } from "../label-stocks.ts";
import { type FnskuLabel, fnskuLabelsDocument, toInches, toLabelOptions } from "./label-documents.ts";
import { tryBuildLabels } from "./print.ts";

interface LabelPreviewProps {
  title: string;
  label: FnskuLabel;
  settings: LabelSettings | undefined;
}

/** In inches. Taller labels, such as shipping labels, are scaled down. */
const MAX_HEIGHT = 1.75;

/** Shows a single label as it will be printed, but without its offset. */
export function LabelPreview({ title, label, settings }: LabelPreviewProps) {
  const options = { ...toLabelOptions(settings), offsetXmm: 0, offsetYmm: 0 };
  const { grid: _, ...stock } = findLabelStock(settings?.format);
  const size = stock.label;
  const result = tryBuildLabels(() => fnskuLabelsDocument([label], { ...stock, page: size }, options));
  if ("problem" in result) return <Callout variant="down">{result.problem}</Callout>;
  return (
    <iframe
      // Use a new iframe for each document. Changing the document of an existing one would add to the browser
      // history.
      key={result.html}
      title={title}
      sandbox=""
      srcDoc={result.html}
      tabIndex={-1}
      scrolling="no"
      style={{ ...size, zoom: Math.min(1, MAX_HEIGHT / toInches(size.height)) }}
      className="rounded-card ring ring-line"
    />
  );
}
