import { resolveDataMode, useDataMode } from "#core/api/data-mode.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { LayoutChooserGate } from "#ui/layout/layout-chooser.tsx";
import { useLayout } from "#ui/layout/store.ts";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";
import { HomeDashboard } from "./home-dashboard.tsx";
import { HomeOnboarding } from "./onboarding/home-onboarding.tsx";

export function HomePage() {
  const { me, meLoading } = useAuth();
  const mode = resolveDataMode(useDataMode(), me?.data_mode);
  // Wait until we know whether the user has to choose a layout. Otherwise, the prompt for the layout would push the
  // dashboard down when it appears.
  const isLayoutChoicePending = useLayout().record === null && meLoading;
  const content =
    mode === "setup" || mode === "connecting" ? <HomeOnboarding mode={mode} /> : <HomeDashboard />;
  return (
    <div className="grid gap-page">
      <LayoutChooserGate />
      {isLayoutChoicePending ? <RowsSkeleton /> : content}
    </div>
  );
}
