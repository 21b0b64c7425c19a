/*
 * Tells that an address leads nowhere and offers the way Home. The `*` route shows it outside the
 * signed-in shell, with its own `main`.
 */
import { Button } from "#ui/button.tsx";
import { Link } from "#ui/link.tsx";

export const NotFoundPage = () => (
  <main className="grid min-h-dvh place-content-center gap-4 p-8">
    <h1 className="font-semibold text-page">Nothing here: the page doesn't exist or has moved.</h1>
    <p className="text-copy text-ink-2">Check the address, or go back to Home.</p>
    <Button asChild variant="primary" size="lg" className="justify-self-start">
      <Link href="/">Go to Home</Link>
    </Button>
  </main>
);
