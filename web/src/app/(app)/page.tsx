import { ComingPage } from "#app/coming-page.tsx";
import { LayoutChooserGate } from "#ui/layout/layout-chooser.tsx";

export default () => (
  <div className="grid gap-section">
    <LayoutChooserGate />
    <ComingPage title="Overview" />
  </div>
);
