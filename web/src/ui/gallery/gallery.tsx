/*
 * Lays out the whole gallery page from SECTIONS. The list is walked twice, once for the side
 * navigation and once for the sections themselves, and toAnchor ties the two together by turning
 * the same title into the link target and the element id. A single TooltipProvider wraps
 * everything, so demos don't need their own.
 */
import { TooltipProvider } from "../overlay/tooltip.tsx";
import { AppearanceStrip } from "./appearance-strip.tsx";
import { SECTIONS } from "./sections.ts";

/**
 * Turns "Navigation and tools" into "navigation-and-tools". A run of characters other than ASCII
 * letters, digits and underscores becomes one hyphen, so titles that differ only in punctuation or
 * case would get the same anchor.
 */
const toAnchor = (title: string) => title.toLowerCase().replace(/\W+/g, "-");

/**
 * The negative tabIndex lets main receive focus from a link or script without becoming a tab stop.
 * The scroll margin on each section leaves room above its heading after a jump, matching the
 * offset of the sticky navigation.
 */
export const Gallery = () => (
  <TooltipProvider>
    <div className="min-h-screen bg-page text-copy text-ink">
      <AppearanceStrip />
      <div className="mx-auto flex max-w-7xl gap-10 px-page py-8">
        <nav aria-label="Sections" className="sticky top-20 hidden h-fit w-40 shrink-0 lg:block">
          {SECTIONS.map(({ title }) => (
            <a
              key={title}
              href={`#${toAnchor(title)}`}
              className="block rounded-ctl px-2 py-1 text-ink-2 hover:bg-hover hover:text-ink"
            >
              {title}
            </a>
          ))}
        </nav>
        <main id="main" tabIndex={-1} className="flex min-w-0 grow flex-col gap-12 outline-none">
          {SECTIONS.map(({ title, Demo }) => (
            <section key={title} id={toAnchor(title)} aria-label={title} className="scroll-mt-20">
              <h2 className="mb-3 font-semibold text-section">{title}</h2>
              <div>
                <Demo />
              </div>
            </section>
          ))}
        </main>
      </div>
    </div>
  </TooltipProvider>
);
