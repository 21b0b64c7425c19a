/** Saves a chart as an image, with a title, legend and notes so that it makes sense outside the application. */
import { downloadBlob } from "#core/api/files.ts";
import { type ChartImageLegendItem, drawGlyph, GLYPH_ROOM, legendRows, type Ruler } from "./legend.ts";
import { resolverFor, serializeChartSvg } from "./standalone-svg.ts";

interface ChartImageOptions {
  /** Where to look up color variables. The default is the chart itself. */
  styleRoot?: Element;
  background?: string;
  foreground?: string;
  muted?: string;
  minWidth?: number;
  scale?: number;
  caption?: { title?: string; subtitle?: string; footer?: string };
  legend?: readonly ChartImageLegendItem[];
  notes?: readonly string[];
}

const fontOf = (weight: number, size: number) =>
  `${weight} ${size}px ui-sans-serif, system-ui, -apple-system, 'Segoe UI', sans-serif`;

const FACES = {
  title: { font: fontOf(600, 16), height: 22, ink: "foreground" },
  subtitle: { font: fontOf(400, 12), height: 17, ink: "muted" },
  legend: { font: fontOf(400, 12), height: 20, ink: "foreground" },
  note: { font: fontOf(400, 12), height: 17, ink: "foreground" },
  footer: { font: fontOf(400, 11), height: 15, ink: "muted" },
} as const;
type Face = (typeof FACES)[keyof typeof FACES];

const MARGIN = 20;

export function chartImageFileName(...parts: string[]): string {
  const usable = parts.map((part) =>
    part
      .replace(/[:.]/g, "")
      .replace(/[^\w-]+/g, "-")
      .replace(/^-+|-+$/g, ""),
  );
  return `${usable.filter(Boolean).join("-") || "chart"}.png`;
}

export function wrapText(context: Ruler, text: string, width: number): string[] {
  const lines: string[] = [];
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const longer = `${lines.at(-1)} ${word}`;
    if (lines.length > 0 && context.measureText(longer).width <= width) lines[lines.length - 1] = longer;
    else lines.push(word);
  }
  return lines;
}

export async function saveChartAsPng(
  svg: SVGSVGElement,
  fileName: string,
  options?: ChartImageOptions,
): Promise<void> {
  downloadBlob(await renderChartPng(svg, options), fileName, { says: "Chart saved as an image" });
}

async function renderChartPng(svg: SVGSVGElement, options: ChartImageOptions = {}): Promise<Blob> {
  const { styleRoot = svg, minWidth = 0, scale = 2, caption = {}, legend = [], notes = [] } = options;
  const canvas = document.createElement("canvas");
  const context = canvas.getContext("2d");
  if (!context) throw new Error("This browser can't draw images.");

  const resolve = resolverFor(styleRoot);
  /** A canvas ignores colors that it can't read and keeps the previous one, so the fallback is set first. */
  const paint = (colour: string | undefined, spare: string) => {
    for (const one of [spare, resolve(colour ?? spare)]) context.fillStyle = one;
    return String(context.fillStyle);
  };
  const background = paint(options.background, "#ffffff");
  const inks = { foreground: paint(options.foreground, "#111827"), muted: paint(options.muted, "#6b7280") };
  const glyphColours = new Map(legend.map((item) => [item, paint(item.color, inks.foreground)]));

  const chart = serializeChartSvg(svg, { styleRoot, background });
  const width = Math.max(chart.width, minWidth);
  const chartHeight = Math.round((chart.height * width) / chart.width);
  const picture = await loadImage(chart.markup);

  // Resizing a canvas clears it, and the height is only known at the end. So the drawing steps are collected first.
  const steps: (() => void)[] = [];
  let y = MARGIN;
  const write = (text: string, { font, ink }: Face, left: number, baseline: number) =>
    steps.push(() => Object.assign(context, { font, fillStyle: inks[ink] }).fillText(text, left, baseline));
  const paragraphs = (texts: [Face, string | undefined][], gap: number) => {
    const top = y;
    for (const [face, text = ""] of texts) {
      context.font = face.font;
      for (const line of wrapText(context, text, width)) {
        y += face.height;
        write(line, face, MARGIN, y - 5);
      }
    }
    if (y > top) y += gap;
  };

  paragraphs(
    [
      [FACES.title, caption.title],
      [FACES.subtitle, caption.subtitle],
    ],
    12,
  );

  const chartTop = y;
  steps.push(() => context.drawImage(picture, MARGIN, chartTop, width, chartHeight));
  y += chartHeight + 10;

  context.font = FACES.legend.font;
  for (const row of legendRows(context, legend, width)) {
    const middle = y + 9;
    for (const { item, x } of row) {
      const colour = glyphColours.get(item);
      steps.push(() =>
        drawGlyph(
          Object.assign(context, { fillStyle: colour, strokeStyle: colour }),
          item,
          MARGIN + x,
          middle,
        ),
      );
      write(item.label, FACES.legend, MARGIN + x + GLYPH_ROOM, middle + 4);
    }
    y += FACES.legend.height;
  }
  if (legend.length > 0) y += 6;

  paragraphs(
    notes.map((note) => [FACES.note, note]),
    6,
  );
  paragraphs([[FACES.footer, caption.footer]], 6);

  canvas.width = Math.round((width + 2 * MARGIN) * scale);
  canvas.height = Math.round((y + MARGIN) * scale);
  context.fillStyle = background;
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.scale(scale, scale);
  for (const step of steps) step();

  const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, "image/png"));
  if (!blob) throw new Error("The image couldn't be created.");
  return blob;
}

const loadImage = (markup: string) =>
  new Promise<HTMLImageElement>((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error("The chart couldn't be drawn as an image."));
    image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(markup.toWellFormed())}`;
  });
