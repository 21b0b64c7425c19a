/*
 * Shows a sticky header with controls for the layout, theme and color scheme of the design system
 * page. It keeps no state of its own: the hooks supply the current values, and each choice goes
 * straight back to the layout store.
 */
import { NativeSelect } from "../controls/native-select.tsx";
import { ToggleGroup, ToggleGroupItem } from "../controls/toggle-group.tsx";
import { LAYOUTS, type LayoutName } from "../layout/layouts.ts";
import { chooseLayout, type Theme, useColorScheme, useLayout, useThemeSetting } from "../layout/store.ts";
import { PALETTE_LABELS, PALETTE_ORDER } from "../palette/schemes.ts";

/**
 * Sets the order of the buttons. Each value is also the button's text, which CSS capitalizes, so a
 * new theme needs no separate label.
 */
const THEMES: Theme[] = ["dark", "light", "system"];

export function AppearanceStrip() {
  const { layout } = useLayout();
  const { theme, setTheme } = useThemeSetting();
  // The setter gets the text value of the chosen option, which is one of the ids in
  // `PALETTE_ORDER`.
  const [scheme, setScheme] = useColorScheme();
  // A single toggle group reports an empty string when the selected item is pressed again. The
  // `value &&` checks ignore that, so a layout and a theme stay selected.
  return (
    <header className="sticky top-0 z-40 flex flex-wrap items-center gap-3 border-rule border-b bg-page px-page py-3">
      <h1 className="mr-auto font-semibold text-section">Design system</h1>
      <ToggleGroup
        type="single"
        aria-label="Layout"
        variant="outline"
        spacing={0}
        value={layout}
        onValueChange={(value: LayoutName | "") => value && chooseLayout(value)}
      >
        {LAYOUTS.map((option) => (
          <ToggleGroupItem key={option.layout} value={option.layout}>
            {option.label}
          </ToggleGroupItem>
        ))}
      </ToggleGroup>
      <ToggleGroup
        type="single"
        aria-label="Theme"
        variant="outline"
        spacing={0}
        value={theme}
        onValueChange={(value: Theme | "") => value && setTheme(value)}
      >
        {THEMES.map((option) => (
          <ToggleGroupItem key={option} value={option} className="capitalize">
            {option}
          </ToggleGroupItem>
        ))}
      </ToggleGroup>
      <NativeSelect
        aria-label="Color scheme"
        className="w-36"
        value={scheme}
        onChange={(event) => setScheme(event.target.value)}
      >
        {PALETTE_ORDER.map((id) => (
          <option key={id} value={id}>
            {PALETTE_LABELS[id]}
          </option>
        ))}
      </NativeSelect>
    </header>
  );
}
