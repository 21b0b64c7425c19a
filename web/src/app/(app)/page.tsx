import { ComingPage } from "#app/coming-page.tsx";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { LayoutChooserGate } from "#ui/layout/layout-chooser.tsx";
import { useLayout } from "#ui/layout/store.ts";

export default function HomePage() {
  const { meLoading } = useAuth();
  const mayBeAsked = useLayout().record === null && meLoading;
  return (
    <div className="grid gap-section">
      <LayoutChooserGate />
      {/* The question would push it down. */}
      {!mayBeAsked && <ComingPage title="Overview" />}
    </div>
  );
}
