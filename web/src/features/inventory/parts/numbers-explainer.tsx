/*
 * Shows a small button that opens a popover with a bulleted list of notes.
 */
import { ChevronRight } from "lucide-react";
import { Button } from "#ui/controls/button.tsx";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "#ui/overlay/popover.tsx";

/**
 * Serves as both the button's text and the popover's accessible name, so the two stay the same.
 */
const SUMMARY = "How these numbers are built";

/**
 * With no notes the result is false, which React renders as nothing, so there is never a button
 * that opens an empty list.
 */
export const NumbersExplainer = ({ notes }: { notes: readonly string[] }) =>
  notes.length > 0 && (
    <Popover>
      <PopoverTrigger asChild>
        <Button
          type="button"
          variant="plain"
          size="sm"
          className="group/explainer -mx-1 w-fit gap-1 px-1 font-normal text-label"
        >
          <ChevronRight
            aria-hidden="true"
            className="transition-transform group-aria-expanded/explainer:rotate-90"
          />
          {SUMMARY}
        </Button>
      </PopoverTrigger>
      <PopoverContent align="end" aria-label={SUMMARY} className="w-[min(32rem,calc(100vw-2rem))]">
        <BulletList items={notes} className="text-ink-2 text-label" />
      </PopoverContent>
    </Popover>
  );
