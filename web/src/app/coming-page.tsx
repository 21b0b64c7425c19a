/** Stands in for a page that isn't built yet. */
export function ComingPage({ title }: { title: string }) {
  return (
    <div>
      <h1 className="font-semibold text-page">{title}</h1>
      <p className="mt-2 text-copy text-ink-2">This page isn't there yet.</p>
    </div>
  );
}
