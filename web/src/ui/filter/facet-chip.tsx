/*
 * Renders one facet as a button that opens its editor in a popover, with a second button to clear
 * it once it has a value. It keeps no state of its own: the parent holds both the value and
 * whether the popover is open, and edits go straight to the parent through `onChange`.
 */
import { ChevronDown, X } from "lucide-react";
import { useRef } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { useCurrencyLabelFormatter } from "../money/money-currency.tsx";
import { ToolbarButton } from "../page/toolbar.tsx";
import { BarPopover } from "./bar-popover.tsx";
import { type FacetControlProps, FacetEditor } from "./facet-editor.tsx";
import { emptyFacetValue, facetChipLabel, isFacetActive } from "./facets.ts";

interface FacetChipProps extends FacetControlProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** Shows a facet and its value in the filter bar. Clicking it opens the facet's editor. */
export function FacetChip({ open, onOpenChange, ...control }: FacetChipProps) {
  const { facet, value, onChange } = control;
  const button = useRef<HTMLButtonElement>(null);
  // A value of the wrong type for the facet's kind counts as not set, so the chip then shows only
  // the facet's name and has no clear button.
  const isSet = isFacetActive(facet, value);
  const formatCurrencyLabel = useCurrencyLabelFormatter();
  const label = facetChipLabel(facet, value);
  return (
    <span className={mergeClasses("inline-flex min-w-0 items-center rounded-pill", isSet && "bg-row-on")}>
      <BarPopover
        label={facet.label}
        open={open}
        onOpenChange={onOpenChange}
        className={facet.kind === "range" ? "w-72" : "w-64"}
        button={
          <ToolbarButton
            ref={button}
            className={mergeClasses(
              "min-w-0 max-w-72 shrink",
              isSet && "pr-1 text-accent-text aria-expanded:bg-transparent data-[state=open]:bg-transparent",
            )}
          >
            <span className="truncate">{facet.unit === "money" ? formatCurrencyLabel(label) : label}</span>
            {!isSet && <ChevronDown aria-hidden="true" className="-mr-1 text-ink-3" />}
          </ToolbarButton>
        }
      >
        <FacetEditor {...control} />
      </BarPopover>
      {isSet && (
        <ToolbarButton
          iconOnly
          aria-label={`Clear ${facet.label}`}
          className="size-7 text-accent-text"
          onClick={() => {
            // Move the focus first, because the clear button is no longer rendered once the value
            // is empty, and the focus would be lost with it.
            button.current?.focus();
            onChange(emptyFacetValue(facet));
          }}
        >
          <X aria-hidden="true" />
        </ToolbarButton>
      )}
    </span>
  );
}
