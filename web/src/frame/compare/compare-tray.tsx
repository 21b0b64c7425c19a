import { Scale, X } from "lucide-react";
import { useLayoutEffect } from "react";
import { usePathname } from "#core/session/router-hooks.ts";
import { Button } from "#ui/button.tsx";
import { focusOrMain, mainElement } from "#ui/focus.ts";
import { useLayout } from "#ui/layout/store.ts";
import { Link } from "#ui/link.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { keepFocus } from "../keep-focus.ts";
import { COMPARE_BASKET_LIMIT, compareBasket, useCompareBasket } from "./compare-basket.ts";

const COMPARE_PATH = "/research/compare";
export const COMPARE_TRAY_PATHS = ["/research", "/market", "/calculator", "/keepa"] as const;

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

/** Leads from the sleek sidebar to the comparison, where there is no tray. */
export function CompareButton() {
  const { length } = useCompareBasket();
  const hasTray = isCompareTrayPath(usePathname());
  return length && !hasTray ? (
    <CompareLink count={length} className="whitespace-nowrap rounded-ctl text-label" />
  ) : null;
}

/** The products waiting to be compared, at the foot of the window. */
export function CompareTray() {
  const asins = useCompareBasket();
  const path = usePathname();
  const { layout } = useLayout();
  if (!asins.length || path === COMPARE_PATH) return null;
  if (isCompareTrayPath(path)) return <Tray asins={asins} />;
  return layout === "aura" ? (
    <CompareLink
      count={asins.length}
      className="fixed right-4 bottom-4 z-30 h-9 rounded-pill bg-raised px-4 shadow-pop inset-ring inset-ring-float-edge [body:has(aside#assistant-dock)_&]:right-[436px]"
    />
  ) : null;
}

function clear(): void {
  focusOrMain(null);
  compareBasket.clear();
}

/** Lets the end of the page be scrolled clear of the tray. */
function useRoomBelowPage(): void {
  useLayoutEffect(() => {
    const main = mainElement();
    main?.style.setProperty("margin-bottom", "3rem");
    return () => void main?.style.removeProperty("margin-bottom");
  }, []);
}

function Tray({ asins }: { asins: readonly string[] }) {
  const isEnough = asins.length > 1;
  useRoomBelowPage();
  return (
    <section
      aria-label="Compare tray"
      className={mergeClasses(
        "fixed inset-x-3 z-30 mx-auto flex h-12 max-w-3xl items-center gap-3 rounded-panel bg-raised pr-2 pl-4 text-copy shadow-pop inset-ring inset-ring-float-edge",
        "sleek:bottom-[calc(var(--foot-occupied,0px)+0.75rem)] sleek:sm:left-(--sk-side) aura:bottom-4",
        // The assistant beside the page keeps its own foot free, and the aura sidebar too.
        "[body:has(aside#assistant-dock)_&]:right-[432px] aura:[body:has(aside#assistant-dock)_&]:left-65",
      )}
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
              onClick={({ currentTarget }) =>
                keepFocus(currentTarget.parentElement!, () => compareBasket.remove(asin))
              }
              className="grid size-7 place-items-center rounded-tag text-ink-3 transition-colors hover:text-ink"
            >
              <X aria-hidden="true" className="size-3.5" />
            </button>
          </li>
        ))}
      </ul>
      <div className="flex shrink-0 items-center gap-1">
        <Button variant="plain" size="sm" onClick={clear}>
          Clear
        </Button>
        <Button asChild size="sm" variant={isEnough ? "primary" : "subtle"}>
          <Link
            href={COMPARE_PATH}
            aria-disabled={!isEnough || undefined}
            onClick={(event) => isEnough || event.preventDefault()}
            className="aria-disabled:cursor-not-allowed aria-disabled:opacity-60"
          >
            {isEnough ? "Compare now" : "Add one more to compare"}
          </Link>
        </Button>
      </div>
    </section>
  );
}
