/**
 * Shown after an error that nothing else has handled. It uses no providers or UI components, because one of them may
 * have caused the error.
 */
export const RouteErrorPage = () => (
  <main role="alert" className="grid min-h-dvh place-content-center justify-items-start gap-2 p-8">
    <h1 className="font-semibold text-page">This page stopped working</h1>
    <p className="max-w-prose text-copy text-ink-2">
      Load it again. Your saved work is safe. If it keeps happening, go back to Home.
    </p>
    <p className="mt-3 flex gap-4 text-copy">
      <button
        type="button"
        className="rounded-ctl bg-accent px-4 py-2 font-medium text-on-accent hover:bg-accent-hover"
        onClick={() => location.reload()}
      >
        Load again
      </button>
      <a href="/" className="rounded-ctl px-4 py-2 font-medium hover:bg-hover">
        Go to Home
      </a>
    </p>
  </main>
);
