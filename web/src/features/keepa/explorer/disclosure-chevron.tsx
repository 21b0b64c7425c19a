import { ChevronDown } from "lucide-react";

/** Flips when the button around it is expanded. */
export const DisclosureChevron = () => (
  <ChevronDown
    aria-hidden="true"
    className="size-4 shrink-0 text-ink-3 in-aria-expanded:rotate-180 motion-safe:transition-transform"
  />
);
