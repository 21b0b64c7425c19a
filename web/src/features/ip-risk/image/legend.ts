export interface ChartImageLegendItem {
  label: string;
  kind: "line" | "marker" | "outline" | "hatch" | "box";
  color?: string;
  width?: number;
  /** The lengths of the dashes and gaps, separated by spaces or commas. */
  dash?: string;
  opacity?: number;
}

export interface TextMeasurer {
  measureText(text: string): { width: number };
}

export const GLYPH_WIDTH = 28;
const ITEM_GAP = 16;

/** Arranges the items in rows, each with its horizontal offset. An item that is too wide gets its own row. */
export function getLegendRows(context: TextMeasurer, items: readonly ChartImageLegendItem[], width: number) {
  const rows: { item: ChartImageLegendItem; x: number }[][] = [];
  let x = 0;
  for (const item of items) {
    const itemWidth = GLYPH_WIDTH + context.measureText(item.label).width;
    if (rows.length === 0 || x + itemWidth > width) {
      rows.push([]);
      x = 0;
    }
    rows.at(-1)!.push({ item, x });
    x += itemWidth + ITEM_GAP;
  }
  return rows;
}

/**
 * Draws a legend symbol in the context's current colors. It starts at `left` and is vertically centered on `middle`.
 */
export function drawGlyph(
  context: CanvasRenderingContext2D,
  { kind, width = 2, dash = "", opacity = 1 }: ChartImageLegendItem,
  left: number,
  middle: number,
): void {
  function stroke(x1: number, y1: number, x2: number, y2: number) {
    context.beginPath();
    context.moveTo(x1, y1);
    context.lineTo(x2, y2);
    context.stroke();
  }

  context.save();
  context.translate(left, middle);
  context.globalAlpha = opacity;
  switch (kind) {
    case "line":
      context.lineWidth = width;
      context.setLineDash(
        dash
          .split(/[\s,]+/)
          .filter(Boolean)
          .map(Number),
      );
      stroke(0, 0, 22, 0);
      break;
    case "marker":
      context.lineWidth = 1.25;
      stroke(11, -7, 11, 7);
      context.beginPath();
      context.arc(11, 0, 3.5, 0, 2 * Math.PI);
      context.fill();
      break;
    case "outline":
      context.setLineDash([3, 2]);
      context.strokeRect(4.5, -5.5, 12, 11);
      break;
    case "hatch":
      context.strokeRect(4.5, -5.5, 12, 11);
      for (const step of [0, 4, 8]) stroke(4.5 + step, 5.5, 8.5 + step, -5.5);
      break;
    default:
      context.fillRect(4, -6, 13, 12);
  }
  context.restore();
}
