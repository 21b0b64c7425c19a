/** Five dots in the sleek layout, and three slower ones in aura. */
export const LoadingDots = ({ label = "Loading" }: { label?: string }) => (
  <span role="status" className="inline-flex items-center gap-1 text-ink-3">
    <span className="sr-only">{label}…</span>
    {[0, 1, 2, 3, 4].map((dot) => (
      <span
        key={dot}
        aria-hidden="true"
        style={{ "--nth": dot }}
        className="size-1 rounded-pill bg-current motion-safe:animate-pulse sleek:[animation-delay:calc(var(--nth)*150ms)] sleek:[animation-duration:1.5s] aura:size-1.5 aura:nth-[n+5]:hidden aura:[animation-delay:calc(var(--nth)*180ms)] aura:[animation-duration:1.2s]"
      />
    ))}
  </span>
);
