/*
 * Shows the flags as an accordion. The parent owns the open state: a click only reports the wanted
 * ID through `onOpenChange`, and the row opens once `openId` comes back changed. Since there is a
 * single `openId`, opening one flag closes the other.
 */
import { ChevronDown } from "lucide-react";
import { type ReactNode, useId } from "react";
import { FlagDetails } from "./flag-details.tsx";
import type { ProductFlag } from "./flag-model.ts";
import { FLAG_ROW_STYLE, FlagLine } from "./flag-status.tsx";

interface FlagsListProps {
  flags: readonly ProductFlag[];
  /** The ID of the open flag. */
  openId: string | null;
  /**
   * Receives null when the open flag is clicked again.
   */
  onOpenChange: (key: string | null) => void;
  /** `renderDetails` replaces the details of a flag, and `renderExtra` adds to them. */
  renderDetails: (key: string) => ReactNode;
  renderExtra: (key: string) => ReactNode;
}

export function FlagsList({ flags, openId, onOpenChange, renderDetails, renderExtra }: FlagsListProps) {
  // Prefixes the panel IDs, so that two lists on one page don't clash.
  const id = useId();
  if (flags.length === 0)
    return <p className="p-panel text-copy text-ink-2">No checks ran for this product yet.</p>;
  // The IP row has the fixed ID `ip-risk`, which lets a link jump to it. Details are rendered only
  // while a row is open, and a falsy result from `renderDetails` falls back to `FlagDetails` with
  // the extra content inside.
  return (
    <ul aria-label="Flags" className="@container">
      {flags.map((flag) => {
        const isOpen = flag.id === openId;
        return (
          <li
            key={flag.id}
            id={flag.id === "ip" ? "ip-risk" : undefined}
            data-flag={flag.id}
            data-status={flag.status}
            className="scroll-mt-[calc(var(--app-header-h)+3.75rem)] border-rule border-t"
          >
            <button
              type="button"
              aria-expanded={isOpen}
              aria-controls={`${id}-${flag.id}`}
              className={`${FLAG_ROW_STYLE} px-panel`}
              onClick={() => onOpenChange(isOpen ? null : flag.id)}
            >
              <FlagLine flag={flag} />
              <ChevronDown
                aria-hidden="true"
                className="transition-transform group-aria-expanded:rotate-180"
              />
            </button>
            {isOpen && (
              <section
                id={`${id}-${flag.id}`}
                aria-label={`${flag.name} details`}
                className="grid gap-3 px-panel pt-1.5 pb-panel text-copy text-ink-2"
              >
                {renderDetails(flag.id) || <FlagDetails flag={flag}>{renderExtra(flag.id)}</FlagDetails>}
              </section>
            )}
          </li>
        );
      })}
    </ul>
  );
}
