/*
 * Shows the design tokens: surface fills, colors, text styles and a column of figures. The three
 * tables pair a token's name with the classes that draw it, and Demo passes the two fill tables to
 * Swatches and renders the text table itself. To show another token, add a pair to its table; the
 * markup follows.
 */
import { Specimen } from "./specimen.tsx";

/**
 * Class names are written out in full because Tailwind finds them by scanning the source text. A
 * name put together at run time, such as "bg-" plus the token, could be left without any CSS.
 */
const SURFACES = [
  ["page", "bg-page"],
  ["rail", "bg-rail"],
  ["recess", "bg-recess"],
  ["panel", "bg-panel"],
  ["band", "bg-band"],
  ["raised", "bg-raised"],
  ["well", "bg-well"],
  ["well-2", "bg-well-2"],
  ["track", "bg-track"],
  ["row-on", "bg-row-on"],
] as const;

const COLORS = [
  ["accent", "bg-accent"],
  ["positive", "bg-positive"],
  ["negative", "bg-negative"],
  ["warning", "bg-warning"],
  ["info", "bg-info"],
  ["notable", "bg-notable"],
  ["chart-1", "bg-chart-1"],
  ["chart-2", "bg-chart-2"],
  ["chart-3", "bg-chart-3"],
  ["chart-4", "bg-chart-4"],
  ["chart-5", "bg-chart-5"],
  ["chart-6", "bg-chart-6"],
] as const;

/**
 * Each entry holds the complete set of classes for a style, so weight, typeface and ink color are
 * shown together with the size.
 */
const TEXT = [
  ["hero", "font-semibold font-title text-hero"],
  ["stat", "font-semibold font-title text-stat"],
  ["page", "font-semibold font-title text-page"],
  ["section", "font-semibold font-title text-section"],
  ["subhead", "font-medium text-subhead"],
  ["copy", "text-copy"],
  ["label", "text-ink-2 text-label"],
  ["meta", "text-ink-3 text-meta"],
] as const;

/**
 * Accepts readonly pairs, since the tables are declared "as const". The name is also the React
 * key, so it must be unique within one table.
 */
const Swatches = ({ colors }: { colors: readonly (readonly [string, string])[] }) =>
  colors.map(([name, fill]) => (
    <div key={name} className="w-20">
      <div className={`h-12 rounded-card inset-ring inset-ring-line ${fill}`} />
      <p className="mt-1 text-ink-2 text-meta">{name}</p>
    </div>
  ));

/**
 * All text styles show the same sentence, which makes size and weight the only things to compare.
 * The figures are right-aligned and mix narrow and wide digits, so uneven digit widths would show
 * as ragged columns. The negative one uses a true minus sign, not a hyphen.
 */
const Demo = () => (
  <>
    <Specimen name="Surfaces">
      <Swatches colors={SURFACES} />
    </Specimen>
    <Specimen name="Colors">
      <Swatches colors={COLORS} />
    </Specimen>
    <Specimen name="Text">
      <div className="grid gap-2">
        {TEXT.map(([name, className]) => (
          <p key={name} className="flex items-baseline gap-4">
            <span className="w-16 shrink-0 text-ink-3 text-meta">{name}</span>
            <span className={className}>Units sold $1,284,907.11</span>
          </p>
        ))}
      </div>
    </Specimen>
    <Specimen name="Figures">
      <div className="rounded-panel bg-panel p-panel text-right text-copy shadow-card inset-ring inset-ring-edge">
        {["1,111.11", "40,849.70", "−7,777.07", "98.6%"].map((figure) => (
          <div key={figure} className="py-0.5">
            {figure}
          </div>
        ))}
      </div>
    </Specimen>
  </>
);

export default { title: "Foundations", order: 0, Demo };
