import type { LabelSettings } from "#core/api/records/shipments.ts";
import { Callout } from "#ui/status/callout.tsx";
import { findLabelStock } from "../label-stocks.ts";
import { type FnskuLabel, fnskuLabelsDocument, inchesOf, labelOptionsOf } from "./label-documents.ts";
import { buildLabels } from "./print.ts";

interface LabelPreviewProps {
  title: string;
  label: FnskuLabel;
  settings: LabelSettings | undefined;
}

/** In inches. Taller labels, such as shipping labels, are scaled down. */
const MOST_HEIGHT = 1.75;

/** Shows a single label as it will be printed, but without its offset. */
export function LabelPreview({ title, label, settings }: LabelPreviewProps) {
  const options = { ...labelOptionsOf(settings), offsetXmm: 0, offsetYmm: 0 };
  const { grid: _, ...stock } = findLabelStock(settings?.format);
  const size = stock.label;
  const built = buildLabels(() => fnskuLabelsDocument([label], { ...stock, page: size }, options));
  if ("problem" in built) return <Callout variant="down">{built.problem}</Callout>;
  return (
    <iframe
      // Use a new iframe for each document. Changing the document of an existing one would add to the browser
      // history.
      key={built.html}
      title={title}
      sandbox=""
      srcDoc={built.html}
      tabIndex={-1}
      scrolling="no"
      style={{ ...size, zoom: Math.min(1, MOST_HEIGHT / inchesOf(size.height)) }}
      className="rounded-card ring ring-line"
    />
  );
}
