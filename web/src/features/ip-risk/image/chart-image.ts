/** Saves a chart as an image, with a title, legend and notes so that it makes sense outside the application. */
import { downloadBlob } from "#core/api/files.ts";
import {
  type ChartImageLegendItem,
  drawGlyph,
  GLYPH_WIDTH,
  getLegendRows,
  type TextMeasurer,
} from "./legend.ts";
import { createColorResolver, serializeChartSvg } from "./standalone-svg.ts";

interface ChartImageOptions {
  /** Where to look up color variables. The default is the chart itself. */
  styleRoot?: Element;
  background?: string;
  foreground?: string;
  muted?: string;
  minWidth?: number;
  /**
   * Multiplies the pixels in both directions without changing the layout, so text and chart get
   * sharper, not larger in proportion.
   */
  scale?: number;
  caption?: { title?: string; subtitle?: string; footer?: string };
  legend?: readonly ChartImageLegendItem[];
  notes?: readonly string[];
}

const createFont = (weight: number, size: number) =>
  `${weight} ${size}px ui-sans-serif, system-ui, -apple-system, 'Segoe UI', sans-serif`;

/**
 * `height` is the distance that a line moves the layout down, and `ink` names one of the text
 * colors that are resolved for each export.
 */
const TEXT_STYLES = {
  title: { font: createFont(600, 16), height: 22, ink: "foreground" },
  subtitle: { font: createFont(400, 12), height: 17, ink: "muted" },
  legend: { font: createFont(400, 12), height: 20, ink: "foreground" },
  note: { font: createFont(400, 12), height: 17, ink: "foreground" },
  footer: { font: createFont(400, 11), height: 15, ink: "muted" },
} as const;
type TextStyle = (typeof TEXT_STYLES)[keyof typeof TEXT_STYLES];

const MARGIN = 20;

export function chartImageFileName(...parts: string[]): string {
  // Colons and points are removed before other characters turn into hyphens, so `10:20:00` becomes
  // `102000`, but `B0 ABC/12` becomes `B0-ABC-12`. A part such as `../` ends up empty and is
  // dropped, and if none remains the name is `chart`.
  const cleanParts = parts.map((part) =>
    part
      .replace(/[:.]/g, "")
      .replace(/[^\w-]+/g, "-")
      .replace(/^-+|-+$/g, ""),
  );
  return `${cleanParts.filter(Boolean).join("-") || "chart"}.png`;
}

/**
 * Fills each line with as many words as fit. A word wider than `width` isn't broken and runs over.
 * Widths depend on the context's current font, so callers have to set it first.
 */
export function wrapText(context: TextMeasurer, text: string, width: number): string[] {
  const lines: string[] = [];
  for (const word of text.split(/\s+/).filter(Boolean)) {
    // For the first word there is no line yet and this text starts with `undefined`. The length
    // check below keeps it from being used.
    const extendedLine = `${lines.at(-1)} ${word}`;
    if (lines.length > 0 && context.measureText(extendedLine).width <= width)
      lines[lines.length - 1] = extendedLine;
    else lines.push(word);
  }
  return lines;
}

export async function saveChartAsPng(
  svg: SVGSVGElement,
  fileName: string,
  options?: ChartImageOptions,
): Promise<void> {
  downloadBlob(await renderChartPng(svg, options), fileName, { successMessage: "Chart saved as an image" });
}

async function renderChartPng(svg: SVGSVGElement, options: ChartImageOptions = {}): Promise<Blob> {
  const { styleRoot = svg, minWidth = 0, scale = 2, caption = {}, legend = [], notes = [] } = options;
  const canvas = document.createElement("canvas");
  const context = canvas.getContext("2d");
  if (!context) throw new Error("This browser can't draw images.");

  const resolveColors = createColorResolver(styleRoot);
  /** A canvas ignores colors that it can't read and keeps the previous one, so the fallback is set first. */
  const toCanvasColor = (color: string | undefined, fallback: string) => {
    for (const candidate of [fallback, resolveColors(color ?? fallback)]) context.fillStyle = candidate;
    // Reading the property back gives the color that the canvas accepted, whichever of the two
    // candidates that was.
    return String(context.fillStyle);
  };
  const background = toCanvasColor(options.background, "#ffffff");
  const textColors = {
    foreground: toCanvasColor(options.foreground, "#111827"),
    muted: toCanvasColor(options.muted, "#6b7280"),
  };
  // Keyed by the item object, so that two items with the same label keep their own colors.
  const glyphColors = new Map(legend.map((item) => [item, toCanvasColor(item.color, textColors.foreground)]));

  const chart = serializeChartSvg(svg, { styleRoot, background });
  const width = Math.max(chart.width, minWidth);
  // Keeps the proportions when a narrow chart is widened: 400 by 200 with a `minWidth` of 600
  // becomes 600 by 300.
  const chartHeight = Math.round((chart.height * width) / chart.width);
  const chartImage = await loadImage(chart.markup);

  // Resizing a canvas clears it, and the height is only known at the end. So the drawing steps are collected first.
  const drawingSteps: (() => void)[] = [];
  // The top of the free space, in unscaled pixels. Each block below moves it down by its own
  // height, so their order in the code is their order in the image, and the final value gives the
  // canvas its height.
  let y = MARGIN;
  const drawText = (text: string, { font, ink }: TextStyle, left: number, baseline: number) =>
    drawingSteps.push(() =>
      Object.assign(context, { font, fillStyle: textColors[ink] }).fillText(text, left, baseline),
    );
  const drawParagraphs = (texts: [TextStyle, string | undefined][], gap: number) => {
    const top = y;
    for (const [style, text = ""] of texts) {
      // Needed for measuring only; the drawing step sets the font again.
      context.font = style.font;
      for (const line of wrapText(context, text, width)) {
        y += style.height;
        // `y` is already at the bottom of the line, so the baseline sits 5 pixels higher to leave
        // room for descenders.
        drawText(line, style, MARGIN, y - 5);
      }
    }
    // Missing texts add no lines, and then no gap either.
    if (y > top) y += gap;
  };

  drawParagraphs(
    [
      [TEXT_STYLES.title, caption.title],
      [TEXT_STYLES.subtitle, caption.subtitle],
    ],
    12,
  );

  // Copied because `y` has moved on by the time the step runs, and the chart would otherwise land
  // at the bottom.
  const chartTop = y;
  drawingSteps.push(() => context.drawImage(chartImage, MARGIN, chartTop, width, chartHeight));
  y += chartHeight + 10;

  context.font = TEXT_STYLES.legend.font;
  for (const row of getLegendRows(context, legend, width)) {
    const middle = y + 9;
    for (const { item, x } of row) {
      const color = glyphColors.get(item);
      drawingSteps.push(() =>
        drawGlyph(Object.assign(context, { fillStyle: color, strokeStyle: color }), item, MARGIN + x, middle),
      );
      drawText(item.label, TEXT_STYLES.legend, MARGIN + x + GLYPH_WIDTH, middle + 4);
    }
    y += TEXT_STYLES.legend.height;
  }
  if (legend.length > 0) y += 6;

  drawParagraphs(
    notes.map((note) => [TEXT_STYLES.note, note]),
    6,
  );
  drawParagraphs([[TEXT_STYLES.footer, caption.footer]], 6);

  // With a width of 600 and a scale of 2, this gives (600 + 40) × 2 = 1280 pixels. Everything that
  // sets up the context has to come after these two lines, since they reset it.
  canvas.width = Math.round((width + 2 * MARGIN) * scale);
  canvas.height = Math.round((y + MARGIN) * scale);
  context.fillStyle = background;
  // Filled before scaling, because the canvas size is already in real pixels. The steps after it
  // use unscaled coordinates.
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.scale(scale, scale);
  for (const step of drawingSteps) step();

  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, "image/png"));
  // `toBlob` reports a failure by passing null instead of throwing.
  if (!blob) throw new Error("The image couldn't be created.");
  return blob;
}

const loadImage = (markup: string) =>
  new Promise<HTMLImageElement>((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error("The chart couldn't be drawn as an image."));
    // `encodeURIComponent` throws on a lone surrogate, which `toWellFormed` replaces first.
    // Encoding is needed because a character such as `#` would otherwise cut the data URL short.
    image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(markup.toWellFormed())}`;
  });
