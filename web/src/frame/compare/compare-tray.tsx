/*
 * Offers the comparison of the products in the basket. The form depends on the path, the layout
 * and the number of products: the full tray on some paths and those below them, and elsewhere a
 * link, in the sidebar for sleek and floating for aura. CompareButton and CompareTray read the
 * same basket and use the same path check, so in the sleek layout they don't both appear. Nothing
 * is shown while the basket is empty or on the comparison page itself.
 */
import { Scale, X } from "lucide-react";
import { usePathname } from "#core/page/router-hooks.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { mainElement } from "#ui/keyboard/focus.ts";
import { useLayout } from "#ui/layout/store.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { floatingFootBarRef } from "#ui/page/window-foot.ts";
import { COMPARE_BASKET_LIMIT, compareBasket, useCompareBasket } from "./compare-basket.ts";

const COMPARE_PATH = "/research/compare";
export const COMPARE_TRAY_PATHS = ["/research", "/market", "/calculator", "/keepa"] as const;

/**
 * The added slash limits the match to whole path segments: "/research/B0TEST0001" counts, but
 * "/researcher" doesn't.
 */
export const isCompareTrayPath = (path: string): boolean =>
  COMPARE_TRAY_PATHS.some((it) => path === it || path.startsWith(`${it}/`));

interface CompareLinkProps {
  count: number;
  className?: string;
}

const CompareLink = ({ count, className }: CompareLinkProps) => (
  <Link
    href={COMPARE_PATH}
    className={mergeClasses(
      "flex items-center gap-1.5 font-medium text-control text-ink-2 transition-colors hover:text-ink",
      className,
    )}
  >
    <Scale aria-hidden="true" className="size-3.5 text-ink-3" />
    <span>Compare ({count})</span>
  </Link>
);

/** A link to the comparison in the sleek sidebar, for pages without the tray. */
export function CompareButton() {
  const { length } = useCompareBasket();
  const hasTray = isCompareTrayPath(usePathname());
  // The ternary turns an empty basket into null; a bare "length &&" would render a 0.
  return length && !hasTray ? (
    <CompareLink count={length} className="whitespace-nowrap rounded-ctl text-label" />
  ) : null;
}

/** The products to compare, at the bottom of the window. Some pages only show a link to the comparison. */
export function CompareTray() {
  const asins = useCompareBasket();
  const path = usePathname();
  const { layout } = useLayout();
  // Has to come before the next check, because the comparison path lies below "/research" and
  // would get the tray.
  if (!asins.length || path === COMPARE_PATH) return null;
  if (isCompareTrayPath(path)) return <Tray asins={asins} />;
  // The sleek layout gets null here, since CompareButton shows the link in its sidebar.
  return layout === "aura" ? (
    <div ref={floatingFootBarRef} className="sticky z-20 mr-4 mb-3 self-end">
      <CompareLink
        count={asins.length}
        className="h-9 rounded-pill bg-raised px-4 shadow-pop inset-ring inset-ring-float-edge"
      />
    </div>
  ) : null;
}

function clearBasket(): void {
  // Move the focus to the page, because the tray disappears.
  mainElement()?.focus({ preventScroll: true });
  // Comes last, because emptying the basket removes the tray and with it the button that had the
  // focus. preventScroll above keeps the page where it is.
  compareBasket.clear();
}

function Tray({ asins }: { asins: readonly string[] }) {
  // One product can't be compared, so the link is then disabled and its text asks for another.
  // Removing products down to one brings that state back, and removing the last one hides the
  // tray.
  const canCompare = asins.length > 1;
  return (
    <section
      aria-label="Compare tray"
      ref={floatingFootBarRef}
      className="sticky z-20 mx-auto mb-3 flex h-12 w-[calc(100%-1.5rem)] max-w-3xl items-center gap-3 rounded-panel bg-raised pr-2 pl-4 text-copy shadow-pop inset-ring inset-ring-float-edge"
    >
      <Scale aria-hidden="true" className="size-4 shrink-0 text-ink-3" />
      <p className="shrink-0 font-medium text-ink">
        Compare{" "}
        <span className="font-normal text-ink-2">
          {asins.length} of {COMPARE_BASKET_LIMIT}
        </span>
      </p>
      <ul
        aria-label="Queued products"
        className="flex min-w-0 flex-1 gap-1.5 overflow-x-auto pr-6 [mask-image:linear-gradient(to_left,transparent,black_1.5rem)] [scrollbar-width:none]"
      >
        {asins.map((asin) => (
          <li
            key={asin}
            className="flex h-7 shrink-0 items-center gap-0.5 rounded-tag bg-hover pl-2 text-ink-2 text-label"
          >
            {asin}
            <button
              type="button"
              aria-label={`Remove ${asin} from compare`}
              onClick={() => compareBasket.remove(asin)}
              className="grid size-7 place-items-center rounded-tag text-ink-3 transition-colors hover:text-ink"
            >
              <X aria-hidden="true" className="size-3.5" />
            </button>
          </li>
        ))}
      </ul>
      <div className="flex shrink-0 items-center gap-1">
        <Button variant="plain" size="sm" onClick={clearBasket}>
          Clear
        </Button>
        <Button asChild size="sm" variant={canCompare ? "primary" : "subtle"} disabled={!canCompare}>
          <Link href={COMPARE_PATH}>{canCompare ? "Compare now" : "Add one more to compare"}</Link>
        </Button>
      </div>
    </section>
  );
}
