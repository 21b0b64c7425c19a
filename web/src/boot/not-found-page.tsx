/*
 * Shows the page for unknown addresses, with one markup for both layouts. The `sleek:` and `aura:`
 * variants decide which parts appear and where.
 */
import { NotFoundArt } from "#features/sign-in/backdrop-art.tsx";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Logo } from "#ui/display/logo.tsx";
import { Wordmark } from "#ui/display/wordmark.tsx";

/** In the sleek layout, the text is at the lower left, above a wave. In aura, it is on a card in the middle. */
export function NotFoundPage() {
  // Outside aura, `contents` removes the wrapper's own box, so the header and the text become flex
  // items of `main` and are pushed to its top and bottom. `isolate` keeps the art with its
  // negative z-index above the page's background. The large number is hidden from screen readers,
  // because the heading already says what happened.
  return (
    <main className="relative isolate flex min-h-dvh flex-col justify-between overflow-hidden bg-page p-8 sm:p-12 aura:items-center aura:justify-center">
      <NotFoundArt className="-z-10 sleek:opacity-70" />
      <div className="contents aura:grid aura:max-w-[34rem] aura:gap-8 aura:rounded-dialog aura:bg-panel aura:p-10 aura:shadow-pop">
        <header className="flex items-center gap-2.5">
          <Logo title={null} />
          <span className="sr-only aura:hidden">Zanquill</span>
          <Wordmark className="sleek:hidden" />
        </header>
        <div>
          <p
            aria-hidden="true"
            className="font-semibold text-monument leading-none tracking-[-0.06em] aura:text-[4.5rem] aura:text-accent-text"
          >
            404
          </p>
          <h1 className="mt-4 max-w-[30rem] font-semibold text-headline leading-snug">
            Nothing here: the page doesn't exist or has moved.
          </h1>
          <p className="mt-2 text-body text-ink-2">Check the address, or go back to Home.</p>
          <Button asChild variant="primary" size="lg" className="mt-7">
            <Link href="/">Go to Home</Link>
          </Button>
        </div>
      </div>
    </main>
  );
}
