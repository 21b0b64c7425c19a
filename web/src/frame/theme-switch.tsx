/*
 * Renders the theme choice as a group of radio buttons with icons, with a different list of
 * options for each layout. Clicks and arrow keys both end in setTheme, and the checked button
 * follows from the current theme that is passed in. Only the checked button is a tab stop, and the
 * arrow keys reach the others.
 */
import { type LucideIcon, Monitor, Moon, Sun } from "lucide-react";
import type { KeyboardEvent } from "react";
import { ARROW_STEPS } from "#ui/keyboard/focus.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { type Theme, useThemeSetting } from "#ui/layout/store.ts";
import { mergeClasses } from "#ui/merge-classes.ts";

interface ThemeOption<T extends Theme> {
  value: T;
  label: string;
  icon: LucideIcon;
}

export const THEME_OPTIONS: ThemeOption<Theme>[] = [
  { value: "light", label: "Dawn (light)", icon: Sun },
  { value: "dark", label: "Night (dark)", icon: Moon },
  { value: "system", label: "Follow the system", icon: Monitor },
];

/**
 * Has no entry for "system", so the current value passed with this list has to be light or dark.
 */
const AURA_OPTIONS: ThemeOption<Theme>[] = [
  { value: "light", label: "Light theme", icon: Sun },
  { value: "dark", label: "Dark theme", icon: Moon },
];

interface ThemeRadiosProps {
  options: ThemeOption<Theme>[];
  current: Theme;
}

function ThemeRadios({ options, current }: ThemeRadiosProps) {
  const { setTheme } = useThemeSetting();

  function selectWithArrowKeys(event: KeyboardEvent<HTMLDivElement>) {
    // Other keys have no step and keep their normal behavior, so Tab still leaves the group.
    const offset = ARROW_STEPS[event.key];
    if (!offset) return;
    event.preventDefault();
    const index = options.findIndex(({ value }) => value === current);
    // Adding the length keeps the index from becoming negative: a step back from the first of
    // three options gives (0 - 1 + 3) % 3 = 2, the last one.
    const nextIndex = (index + offset + options.length) % options.length;
    setTheme(options[nextIndex]!.value);
    // Relies on the buttons being the group's only children, in the order of the options. The
    // target may still have tabIndex -1, which doesn't prevent focusing it from code.
    (event.currentTarget.children[nextIndex] as HTMLElement).focus();
  }

  return (
    <div
      role="radiogroup"
      aria-label="Theme"
      onKeyDown={selectWithArrowKeys}
      className="flex shrink-0 gap-0.5 rounded-ctl bg-well p-0.5"
    >
      {options.map(({ value, label, icon: Icon }) => (
        <button
          key={value}
          type="button"
          role="radio"
          aria-checked={value === current}
          aria-label={label}
          title={label}
          tabIndex={value === current ? 0 : -1}
          onClick={() => setTheme(value)}
          className={mergeClasses(
            "grid size-6 place-items-center rounded-[calc(var(--round-ctl)-2px)] text-ink-3 transition-colors hover:text-ink aura:size-7",
            value === current && "bg-tab-on text-ink shadow-control",
          )}
        >
          <Icon aria-hidden="true" className="size-3.5 aura:size-4" />
        </button>
      ))}
    </div>
  );
}

/**
 * The aura list gets the resolved theme, because "system" would match none of its buttons, leaving
 * nothing checked and no tab stop.
 */
export const ThemeSwitch = byLayout(
  () => <ThemeRadios options={THEME_OPTIONS} current={useThemeSetting().theme} />,
  () => <ThemeRadios options={AURA_OPTIONS} current={useThemeSetting().resolvedTheme} />,
);
