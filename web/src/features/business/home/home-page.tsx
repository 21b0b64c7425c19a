import { useEffect, useState } from "react";
import { resolveDataMode, useDataMode } from "#core/api/data-mode.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { LayoutChooserGate } from "#ui/layout/layout-chooser.tsx";
import { useLayout } from "#ui/layout/store.ts";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";
import { HomeDashboard } from "./home-dashboard.tsx";
import { HomeOnboarding } from "./onboarding/home-onboarding.tsx";

/** How long the dashboard waits for the question about the layout, which would push it down. */
const PATIENCE_MS = 1000;

function useMayBeAsked(): boolean {
  const { meLoading } = useAuth();
  const mayBeAsked = useLayout().record === null && meLoading;
  const [isWaiting, setWaiting] = useState(mayBeAsked);
  // What is shown stays, also when the record is asked for anew.
  if (isWaiting && !mayBeAsked) setWaiting(false);
  useEffect(() => {
    const timer = setTimeout(setWaiting, PATIENCE_MS, false);
    return () => clearTimeout(timer);
  }, []);
  return isWaiting;
}

export function HomePage() {
  const { me } = useAuth();
  const mode = resolveDataMode(useDataMode(), me?.data_mode);
  const mayBeAsked = useMayBeAsked();
  const screen =
    mode === "setup" || mode === "connecting" ? <HomeOnboarding mode={mode} /> : <HomeDashboard />;
  return (
    <div className="grid gap-page">
      <LayoutChooserGate />
      {mayBeAsked ? <RowsSkeleton /> : screen}
    </div>
  );
}
