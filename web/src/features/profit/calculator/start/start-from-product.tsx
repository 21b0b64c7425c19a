import { type KeyboardEvent, useId, useRef, useState } from "react";
import { isNotRun } from "#core/api/api-error.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Label } from "#ui/controls/label.tsx";
import { FieldNote, fieldA11yProps } from "#ui/form/form-field.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { MENU_ITEM, MENU_PANEL } from "#ui/overlay/menu-styles.ts";
import { RAISED_BLOCK } from "#ui/page/surface.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { useProductLookup } from "./use-product-lookup.ts";

interface StartFromProductProps {
  /** The ASIN of the product that the form was filled from. */
  loaded: string | null;
  onLoad: (analysis: ProductAnalysis) => void;
  onClear: () => void;
}

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

export function StartFromProduct({ loaded, onLoad, onClear }: StartFromProductProps) {
  const id = useId();
  const box = useRef<HTMLInputElement>(null);
  const lookup = useProductLookup(loaded, onLoad);
  const [isOpen, setOpen] = useState(false);
  const [active, setActive] = useState<string>();
  const suggestions = isOpen ? lookup.suggestions : [];
  const place = suggestions.findIndex(({ asin }) => asin === active);
  const { error, hint } = notesOf(lookup, loaded);
  const described = fieldA11yProps(id, error, hint);

  function enter(text: string, offersMore: boolean): void {
    lookup.setText(text);
    setOpen(offersMore);
    setActive(undefined);
  }

  function onKeyDown(event: KeyboardEvent): void {
    const step = STEPS[event.key];
    if (step) {
      event.preventDefault();
      setOpen(true);
      setActive(suggestions.at(place < 0 && step < 0 ? -1 : (place + step) % suggestions.length)?.asin);
    } else if (event.key === "Escape") setOpen(false);
    else if (event.key === "Enter") {
      if (active && place >= 0) enter(active, false);
      else lookup.lookAgain();
    }
  }

  function clear(): void {
    lookup.setText("");
    onClear();
    // The button disappears along with the product, so move the focus to the field.
    box.current?.focus();
    setOpen(false);
  }

  return (
    <search aria-label="Start from a product" className={`${RAISED_BLOCK} grid gap-1.5 px-panel py-3`}>
      <div className="flex items-center justify-between">
        <Label htmlFor={id}>Start from a product</Label>
        {loaded && (
          <Button type="button" variant="link" className="text-label aura:text-label" onClick={clear}>
            Clear product
          </Button>
        )}
      </div>
      <div className="relative">
        <Input
          {...described}
          ref={box}
          role="combobox"
          autoComplete="off"
          spellCheck={false}
          aria-invalid={lookup.isInvalid || undefined}
          aria-expanded={suggestions.length > 0}
          aria-controls={`${id}-list`}
          aria-activedescendant={place < 0 ? undefined : `${id}-${active}`}
          placeholder={lookup.hasSaved ? "ASIN, or a product you saved" : "ASIN, for example B0…"}
          value={lookup.text}
          onChange={({ target }) => enter(target.value, true)}
          onFocus={() => setOpen(true)}
          onBlur={() => setOpen(false)}
          onKeyDown={onKeyDown}
        />
        {lookup.isLoading && (
          <span className="absolute inset-y-0 right-3 flex items-center text-ink-3">
            <Spinner />
          </span>
        )}
        {suggestions.length > 0 && (
          <div
            id={`${id}-list`}
            role="listbox"
            aria-label="Saved products"
            className={mergeClasses(MENU_PANEL, "absolute inset-x-0 top-full z-20 mt-1")}
            // Keep the focus in the field. Otherwise, the list would close before the click is complete.
            onMouseDown={(event) => event.preventDefault()}
          >
            {suggestions.map(({ asin, label }) => (
              <button
                key={asin}
                id={`${id}-${asin}`}
                type="button"
                role="option"
                tabIndex={-1}
                aria-selected={asin === active}
                data-highlighted={asin === active || undefined}
                className={mergeClasses(MENU_ITEM, "w-full")}
                onPointerMove={() => setActive(asin)}
                onClick={() => enter(asin, false)}
              >
                <span className="mr-auto truncate">{label}</span>
                <span className="shrink-0 font-mono text-ink-3 text-label">{asin}</span>
              </button>
            ))}
          </div>
        )}
      </div>
      <FieldNote id={described["aria-describedby"]} error={error} hint={hint} />
    </search>
  );
}

function notesOf(
  { isInvalid, error, isLoading }: ReturnType<typeof useProductLookup>,
  loaded: string | null,
) {
  if (isInvalid) return { error: "An ASIN is 10 letters and digits." };
  if (isNotRun(error))
    return { error: "You haven't analysed that product yet: open it in Product Research first." };
  if (error) return { error: "Couldn't load that product's saved analysis." };
  if (isLoading) return { hint: "Loading its saved analysis…" };
  if (loaded) return { hint: `Filled from ${loaded}'s saved analysis. Change anything below.` };
  return { hint: "Uses a product's saved analysis and sends nothing to Amazon." };
}
