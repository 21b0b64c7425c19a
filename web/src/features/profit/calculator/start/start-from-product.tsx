/*
 * Renders a combobox that takes an ASIN or search text and offers saved products as suggestions.
 * The text and the requests live in `useProductLookup`; this component keeps only whether the list
 * is open and which ASIN is highlighted. Choosing a suggestion just writes its ASIN into the
 * field, so the lookup handles it as if it had been typed, and the analysis reaches the parent
 * through `onLoad`. The focus stays in the field throughout, and the highlighted option is exposed
 * through `aria-activedescendant`.
 */
import { type KeyboardEvent, useId, useRef, useState } from "react";
import { isNotRun } from "#core/api/api-error.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Label } from "#ui/controls/label.tsx";
import { FieldNote, fieldA11yProps } from "#ui/form/form-field.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { MENU_ITEM, MENU_PANEL } from "#ui/overlay/menu-styles.ts";
import { CARD_STYLE } from "#ui/page/surface.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { useProductLookup } from "./use-product-lookup.ts";

interface StartFromProductProps {
  /** The ASIN of the product that the form was filled from. */
  loadedAsin: string | null;
  /**
   * Runs for the product that was looked up, and again when a newer analysis of the loaded product
   * arrives.
   */
  onLoad: (analysis: ProductAnalysis) => void;
  onClear: () => void;
}

/**
 * Other keys give undefined and neither step is 0, so a truthiness check is enough to recognize an
 * arrow key.
 */
const KEY_STEPS: Partial<Record<string, 1 | -1>> = { ArrowDown: 1, ArrowUp: -1 };

export function StartFromProduct({ loadedAsin, onLoad, onClear }: StartFromProductProps) {
  const id = useId();
  const inputRef = useRef<HTMLInputElement>(null);
  const lookup = useProductLookup(loadedAsin, onLoad);
  const [isOpen, setOpen] = useState(false);
  const [activeAsin, setActiveAsin] = useState<string>();
  // A closed list counts as empty. This makes `activeIndex` -1, so Enter can't select an option
  // that isn't visible.
  const suggestions = isOpen ? lookup.suggestions : [];
  // The highlight is stored as an ASIN, not as a position, so it stays on the same product when
  // the list changes. The index is -1 once that product is no longer listed.
  const activeIndex = suggestions.findIndex(({ asin }) => asin === activeAsin);
  const { error, hint } = getFieldNote(lookup, loadedAsin);
  const inputProps = fieldA11yProps(id, error, hint);

  function changeText(text: string): void {
    lookup.setText(text);
    setOpen(true);
    setActiveAsin(undefined);
  }

  function selectProduct(asin: string): void {
    lookup.setText(asin);
    setOpen(false);
    setActiveAsin(undefined);
  }

  /** Returns the suggestion above or below the active one. Continues at the other end of the list. */
  function findNextSuggestion(step: 1 | -1) {
    // With three suggestions, stepping down from index 2 reads index 3, which is undefined, so the
    // first one is used. Stepping up from index 0 falls back to the last one. An empty list gives
    // undefined.
    const nextSuggestion = activeIndex < 0 ? undefined : suggestions[activeIndex + step];
    return nextSuggestion ?? suggestions.at(step > 0 ? 0 : -1);
  }

  function onKeyDown(event: KeyboardEvent): void {
    const step = KEY_STEPS[event.key];
    if (step) {
      // Otherwise, the arrow key would also move the text cursor in the field.
      event.preventDefault();
      setOpen(true);
      // If the list was closed, `suggestions` is still empty in this render, so the first key
      // press opens the list without highlighting anything.
      setActiveAsin(findNextSuggestion(step)?.asin);
    } else if (event.key === "Escape") setOpen(false);
    else if (event.key === "Enter") {
      // `activeAsin` can outlast its option, for example after Escape closes the list, so the
      // index is checked too.
      if (activeAsin && activeIndex >= 0) selectProduct(activeAsin);
      else lookup.retry();
    }
  }

  function clearProduct(): void {
    // Changes the lookup's query, so typing the same ASIN again later loads it and fills the form
    // again.
    lookup.setText("");
    onClear();
    // The button disappears along with the product, so move the focus to the field.
    inputRef.current?.focus();
    // This must come after the focus call, because focusing the field opens the list through
    // `onFocus`.
    setOpen(false);
  }

  return (
    <search aria-label="Start from a product" className={`${CARD_STYLE} grid gap-1.5 px-panel py-3`}>
      <div className="flex items-center justify-between">
        <Label htmlFor={id}>Start from a product</Label>
        {loadedAsin && (
          <Button type="button" variant="link" className="text-label aura:text-label" onClick={clearProduct}>
            Clear product
          </Button>
        )}
      </div>
      <div className="relative">
        <Input
          {...inputProps}
          ref={inputRef}
          role="combobox"
          autoComplete="off"
          spellCheck={false}
          aria-invalid={lookup.isInvalid || undefined}
          aria-expanded={suggestions.length > 0}
          aria-controls={`${id}-list`}
          aria-activedescendant={activeIndex < 0 ? undefined : `${id}-${activeAsin}`}
          placeholder={lookup.hasSavedProducts ? "ASIN, or a product you saved" : "ASIN, for example B0…"}
          value={lookup.text}
          onChange={({ target }) => changeText(target.value)}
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
                aria-selected={asin === activeAsin}
                data-highlighted={asin === activeAsin || undefined}
                className={mergeClasses(MENU_ITEM, "w-full")}
                onPointerMove={() => setActiveAsin(asin)}
                onClick={() => selectProduct(asin)}
              >
                <span className="mr-auto truncate">{label}</span>
                <span className="shrink-0 font-mono text-ink-3 text-label">{asin}</span>
              </button>
            ))}
          </div>
        )}
      </div>
      <FieldNote id={inputProps["aria-describedby"]} error={error} hint={hint} />
    </search>
  );
}

/**
 * The first match wins, so problems with the typed text come before the note about the loaded
 * product. The lookup reports no error while it is fetching, so a retry shows the loading hint
 * instead of the old error.
 */
function getFieldNote(
  { isInvalid, error, isLoading }: ReturnType<typeof useProductLookup>,
  loadedAsin: string | null,
) {
  if (isInvalid) return { error: "An ASIN is 10 letters and digits." };
  // Must come before the general error check, which would also match this error.
  if (isNotRun(error))
    return { error: "You haven't analysed that product yet: open it in Product Research first." };
  if (error) return { error: "Couldn't load that product's saved analysis." };
  if (isLoading) return { hint: "Loading its saved analysis…" };
  if (loadedAsin) return { hint: `Filled from ${loadedAsin}'s saved analysis. Change anything below.` };
  return { hint: "Uses a product's saved analysis and sends nothing to Amazon." };
}
