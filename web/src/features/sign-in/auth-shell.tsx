/*
 * Lays out the pages around signing in: the form column with its title and content, and beside it
 * a pitch with a screenshot. The pitch reads the layout and theme settings itself, so callers only
 * supply the text and the form. On narrow screens the grid has one column and the pitch is hidden
 * by its classes.
 */
import { type ReactNode, useEffect } from "react";
import { Logo } from "#ui/display/logo.tsx";
import { Wordmark } from "#ui/display/wordmark.tsx";
import { LAYOUTS } from "#ui/layout/layouts.ts";
import { useLayout, useThemeSetting } from "#ui/layout/store.ts";
import { Eyebrow } from "#ui/page/surface.tsx";
import { NotFoundArt } from "./backdrop-art.tsx";

interface AuthShellProps {
  title: string;
  description?: string;
  children: ReactNode;
}

/** The frame of all pages that don't need a sign-in. */
export function AuthShell({ title, description, children }: AuthShellProps) {
  // Runs once after mounting, because the list of dependencies is empty. There is no cleanup, so
  // the title stays after leaving until another page sets its own.
  useEffect(() => {
    document.title = "Zanquill";
  }, []);
  return (
    <div className="grid min-h-dvh bg-page lg:grid-cols-[minmax(27rem,2fr)_3fr]">
      <div className="flex flex-col px-6 py-6 sm:px-10 sm:py-8">
        <header className="flex items-center gap-2.5">
          <Logo title={null} />
          <Wordmark />
        </header>
        <main className="m-auto w-full max-w-[23rem] py-4">
          <h1 className="font-semibold text-display leading-tight tracking-[-0.02em]">{title}</h1>
          {description && <p className="mt-2 text-pretty text-body text-ink-2">{description}</p>}
          <div className="mt-8">{children}</div>
        </main>
        <footer className="text-ink-3 text-label">Smarter Sourcing. Better Selling.</footer>
      </div>
      <ProductPitch />
    </div>
  );
}

/**
 * Stays in the component tree on narrow screens too, where only CSS hides it, so its hooks run at
 * any width.
 */
function ProductPitch() {
  const { layout } = useLayout();
  const { resolvedTheme } = useThemeSetting();
  // The assertion relies on LAYOUTS having an entry for each layout that the store can return. A
  // layout without one would make this line throw while rendering. The entry's preview must also
  // have an image for each resolved theme.
  const screenshot = LAYOUTS.find((entry) => entry.layout === layout)!.preview[resolvedTheme];
  return (
    <aside
      aria-label="About Zanquill"
      className="relative isolate hidden overflow-hidden lg:flex lg:flex-col sleek:border-rule sleek:border-l sleek:bg-band aura:m-3 aura:rounded-dialog aura:bg-well"
    >
      <NotFoundArt className="-z-10 opacity-40 aura:opacity-50" />
      <div className="max-w-[36rem] px-14 pt-[14vh] pb-12">
        <Eyebrow className="mb-3 aura:hidden">Zanquill</Eyebrow>
        <h2 className="font-semibold text-[2.5rem] leading-[1.08] tracking-[-0.03em]">
          See the profit before you buy.
        </h2>
        <p className="mt-4 max-w-[30rem] text-ink-2 text-lead leading-relaxed">
          Check fees, eligibility and price history against your own costs and targets. Then follow what you
          buy from lead to inventory.
        </p>
      </div>
      {/* The image fills the remaining height, but never makes the page taller. */}
      <figure className="ml-14 flex min-h-0 flex-[1_1_0] flex-col justify-end-safe contain-size">
        <img
          src={screenshot}
          alt=""
          width={960}
          height={600}
          loading="lazy"
          onError={({ currentTarget }) => {
            // The screenshot is decoration with an empty alt text, so a failed load needs no
            // message. The property is set on the element itself, without state or another render.
            currentTarget.hidden = true;
          }}
          className="block h-auto w-240 shrink-0 max-w-none rounded-tl-panel shadow-pop ring-1 ring-line"
        />
        <figcaption className="sr-only">The Overview screen with sample data.</figcaption>
      </figure>
    </aside>
  );
}
