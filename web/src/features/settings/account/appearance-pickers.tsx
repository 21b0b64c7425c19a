/*
 * Lets the user choose layout, theme, color scheme and table density. The pickers read the current
 * value from shared hooks and hand a choice straight to a setter, so there is no save button and
 * no local copy. A layout change goes through a guard first, and the previews are redrawn from the
 * same hooks when layout or theme changes.
 */
import { type LucideIcon, Monitor, Moon, Sun } from "lucide-react";
import { useLayoutSwitchGuard } from "#frame/layout-switch-guard.tsx";
import { RadioGroup, RadioGroupItem } from "#ui/controls/radio-group.tsx";
import { LayoutPreview } from "#ui/layout/layout-preview.tsx";
import { LAYOUTS } from "#ui/layout/layouts.ts";
import { useColorScheme, useLayout, useThemeSetting } from "#ui/layout/store.ts";
import { DEFAULT_PALETTE, PALETTE_DESCRIPTIONS, PALETTE_LABELS, PALETTE_ORDER } from "#ui/palette/schemes.ts";
import { DENSITY_LABELS, setDensitySetting, useDensitySetting } from "#ui/table/density.ts";
import { ColorSchemeMock } from "./color-scheme-mock.tsx";

const FRAME_STYLE = "mt-1 rounded-card border border-line";
/**
 * The selected look comes from aria-checked on the radio inside the card, so no class has to be
 * switched in code. The ring is present but transparent beforehand and is drawn inside the box, so
 * selecting a card doesn't move its neighbors.
 */
const CARD_STYLE =
  "relative grid cursor-pointer content-start gap-2 rounded-card p-2 inset-ring inset-ring-transparent transition-colors hover:bg-hover has-aria-checked:bg-band has-aria-checked:inset-ring-accent";

/**
 * "as const" keeps the values as literals, from which RadioChips infers the type that setTheme
 * receives. The options appear in this order.
 */
const THEME_PICKER_OPTIONS = [
  { value: "light", label: "Light", icon: Sun },
  { value: "dark", label: "Dark", icon: Moon },
  { value: "system", label: "Match system", icon: Monitor },
] as const;

/**
 * The const assertion on the list keeps each value's literal type through map, which the lookup in
 * DENSITY_LABELS and the setter rely on.
 */
const DENSITY_OPTIONS = (["auto", "compact", "regular", "comfortable"] as const).map((value) => ({
  value,
  label: DENSITY_LABELS[value],
}));

/**
 * One type parameter ties the options, the selection and the callback together, so a picker can't
 * offer a value that its setter doesn't take.
 */
interface RadioChipsProps<Value extends string> {
  name: string;
  /**
   * Values also become element ids, such as "choice-dark", without the group's name. They must
   * differ between all chip groups on the page, as the theme and density values do, or a label
   * could select a radio in the other group.
   */
  options: readonly { value: Value; label: string; icon?: LucideIcon }[];
  selected: Value;
  onChange(value: Value): void;
}

/** Looks like separate buttons in the sleek layout, and like one segmented control in aura. */
const RadioChips = <Value extends string>({ name, options, selected, onChange }: RadioChipsProps<Value>) => (
  <RadioGroup
    aria-label={name}
    value={selected}
    onValueChange={onChange}
    className="flex w-fit flex-wrap gap-2 aura:gap-0.5 aura:rounded-ctl aura:bg-well aura:p-0.5"
  >
    {options.map(({ value, label, icon: Icon }) => (
      <label
        key={value}
        htmlFor={`choice-${value}`}
        className="relative flex h-8 cursor-pointer items-center gap-2 rounded-ctl border-line px-2.5 font-medium text-control text-ink-2 outline-focus hover:text-ink has-aria-checked:text-ink sleek:border sleek:has-aria-checked:border-accent aura:has-aria-checked:bg-tab-on aura:has-aria-checked:shadow-control aura:has-focus-visible:outline-2"
      >
        <RadioGroupItem id={`choice-${value}`} value={value} className="aura:absolute aura:opacity-0" />
        {Icon && <Icon aria-hidden="true" className="size-4" />}
        {label}
      </label>
    ))}
  </RadioGroup>
);

/**
 * Selects by the chosen setting, not by resolvedTheme. Otherwise "Match system" would never look
 * selected, as the resolved theme isn't one of its values.
 */
function ThemePicker() {
  const { theme, setTheme } = useThemeSetting();
  return <RadioChips name="Theme" options={THEME_PICKER_OPTIONS} selected={theme} onChange={setTheme} />;
}

export function LayoutAndThemePicker() {
  // Cards call request instead of setting the layout, so the guard can ask first. The selection
  // and the "Current" mark follow layoutSwitch.layout, and so stay put until the switch happens.
  // The guard's dialog must be rendered here, or its question would never appear.
  const layoutSwitch = useLayoutSwitchGuard();
  const { resolvedTheme } = useThemeSetting();
  return (
    <div className={FRAME_STYLE}>
      <RadioGroup
        aria-label="Application layout"
        value={layoutSwitch.layout}
        onValueChange={layoutSwitch.request}
        className="gap-2 p-2 sm:grid-cols-2"
      >
        {LAYOUTS.map(({ layout, label, tagline, description }) => (
          <label key={layout} htmlFor={`layout-${layout}`} className={CARD_STYLE}>
            <LayoutPreview
              layout={layout}
              theme={resolvedTheme}
              className="aspect-16/10 rounded-ctl border border-rule object-cover object-top-left"
            />
            <span className="flex items-start gap-2 px-1">
              <RadioGroupItem id={`layout-${layout}`} value={layout} aria-label={label} className="mt-0.5" />
              <span className="flex-1 text-ink-3">
                <span className="font-medium text-ink">{label}</span> · {tagline}
              </span>
              {layout === layoutSwitch.layout && (
                <span className="mt-px text-accent-text text-label">Current</span>
              )}
            </span>
            <span className="px-1 text-ink-2 text-label">{description}</span>
          </label>
        ))}
      </RadioGroup>
      {layoutSwitch.dialog}
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2 border-rule border-t px-4 py-3">
        <div className="flex-1 basis-52">
          <p className="font-medium text-ink">Theme</p>
          <p className="text-ink-3 text-label">
            On this device, remembered per layout. The previews above follow it.
          </p>
        </div>
        <ThemePicker />
      </div>
    </div>
  );
}

/**
 * Each card previews its own palette in the layout and theme now in use, so the cards differ in
 * color scheme alone.
 */
export function ColorSchemePicker() {
  const [scheme, setScheme] = useColorScheme();
  const { layout } = useLayout();
  const { resolvedTheme } = useThemeSetting();
  return (
    <RadioGroup
      aria-label="Color scheme"
      value={scheme}
      onValueChange={setScheme}
      className={`${FRAME_STYLE} grid-cols-2 gap-1 p-2 sm:grid-cols-3 xl:grid-cols-4`}
    >
      {PALETTE_ORDER.map((palette) => {
        // The default is marked twice on purpose: the aria-label replaces the surrounding text as
        // the radio's name, so the visible "Default" wouldn't be read out with it. Mono is thus
        // announced as "Mono (default)".
        const isDefault = palette === DEFAULT_PALETTE;
        return (
          <label
            key={palette}
            htmlFor={`scheme-${palette}`}
            title={PALETTE_DESCRIPTIONS[palette]}
            className={CARD_STYLE}
          >
            <ColorSchemeMock palette={palette} theme={resolvedTheme} layout={layout} />
            <span className="flex items-center gap-2">
              <RadioGroupItem
                id={`scheme-${palette}`}
                value={palette}
                aria-label={`${PALETTE_LABELS[palette]}${isDefault ? " (default)" : ""}`}
              />
              <span className="flex-1 truncate text-ink">{PALETTE_LABELS[palette]}</span>
              {isDefault && <span className="text-ink-3 text-meta">Default</span>}
            </span>
          </label>
        );
      })}
    </RadioGroup>
  );
}

/**
 * The hook call sits in a prop but still runs on each render, as hooks must. setDensitySetting is
 * a plain function, so the new selection shows up through useDensitySetting.
 */
export const DensityPicker = () => (
  <RadioChips
    name="Table density"
    options={DENSITY_OPTIONS}
    selected={useDensitySetting()}
    onChange={setDensitySetting}
  />
);
