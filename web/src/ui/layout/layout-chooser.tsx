/*
 * Lets a new user pick a layout from preview cards and confirm the choice with a button. The gate
 * mounts the chooser only while the sync decision is "choose": the server supports layouts but has
 * none for this user, and this device has no dated choice either. Selecting a card only changes
 * local state. Confirming passes the selection to `chooseLayout`, and the record this stores
 * changes the decision, so the gate removes the chooser without any closing step.
 */
import { ArrowRight, Check } from "lucide-react";
import { RadioGroup } from "radix-ui";
import { useId, useState } from "react";
import { Button } from "../controls/button.tsx";
import { LayoutPreview } from "./layout-preview.tsx";
import { useLayoutDecision } from "./layout-sync.tsx";
import { LAYOUTS, type LayoutName } from "./layouts.ts";
import { chooseLayout, useLayout } from "./store.ts";

/** Asks a new user to choose a layout. */
export function LayoutChooser({ onChoose }: { onChoose(layout: LayoutName): void }) {
  // The active layout is only the initial selection. `useLayout` still runs on every render, as a
  // hook must, but later changes in the store don't move the user's selection.
  const [selected, setSelected] = useState(useLayout().layout);
  // Ties the section's accessible name to its heading, with an id that stays unique if the page
  // has other headings.
  const headingId = useId();
  // The assertion holds as long as `selected` is in `LAYOUTS`. The radio items take their values
  // from that list, so a new layout must be added there to be selectable.
  const selectedLayout = LAYOUTS.find(({ layout }) => layout === selected)!;
  return (
    <section
      aria-labelledby={headingId}
      data-slot="layout-chooser"
      className="grid gap-5 rounded-panel bg-panel p-5 shadow-card inset-ring inset-ring-edge sm:p-6"
    >
      <header>
        <h2 id={headingId} className="font-semibold text-page">
          Choose your layout
        </h2>
        <p className="mt-1 text-copy text-ink-2">
          Pick how Zanquill looks. Both layouts have every feature and show the same data.
        </p>
      </header>
      <RadioGroup.Root
        aria-label="Layout"
        value={selected}
        onValueChange={(value) => setSelected(value as LayoutName)}
        className="grid gap-4 md:grid-cols-2"
      >
        {LAYOUTS.map(({ layout, label, tagline, description }) => (
          <RadioGroup.Item
            key={layout}
            value={layout}
            className="group flex flex-col overflow-hidden rounded-card bg-band text-left outline-focus inset-ring inset-ring-line transition-[box-shadow,background-color] hover:bg-hover focus-visible:outline-2 focus-visible:outline-offset-2 data-[state=checked]:inset-ring-2 data-[state=checked]:inset-ring-accent"
          >
            <span className="block w-full p-2 pb-0">
              <LayoutPreview
                layout={layout}
                className="rounded-[calc(var(--round-card)-4px)] border border-rule"
              />
            </span>
            <span className="grid w-full grid-cols-[1fr_auto] gap-x-3 gap-y-1 p-4">
              <span>
                <span className="font-semibold text-subhead">{label}</span>
                <span className="ml-2 text-ink-2 text-label">{tagline}</span>
              </span>
              <span
                aria-hidden="true"
                className="grid size-4.5 place-items-center rounded-pill bg-accent text-on-accent opacity-0 transition-opacity group-data-[state=checked]:opacity-100"
              >
                <Check className="size-3" strokeWidth={3.5} />
              </span>
              <span className="col-span-2 text-ink-2 text-label">{description}</span>
            </span>
          </RadioGroup.Item>
        ))}
      </RadioGroup.Root>
      <footer className="flex flex-wrap items-center justify-between gap-3">
        <p className="text-ink-3 text-label">Switch later from your account menu or Settings › Account.</p>
        <Button variant="primary" size="lg" onClick={() => onChoose(selected)}>
          Continue with {selectedLayout.label}
          <ArrowRight aria-hidden="true" />
        </Button>
      </footer>
    </section>
  );
}

/** Shows the `LayoutChooser` above the home page until the user has chosen a layout on any device. */
export const LayoutChooserGate = () =>
  useLayoutDecision()?.action === "choose" ? <LayoutChooser onChoose={chooseLayout} /> : null;
