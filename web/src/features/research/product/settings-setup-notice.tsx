/*
 * Shows a dismissible notice while useSettingsSetupPrompt reports it as open, and renders nothing
 * otherwise. The component keeps no state of its own: the hook supplies the template name and both
 * button actions, so what happens after a click, including whether the notice goes away, is
 * decided there.
 */
import { ArrowRight, X } from "lucide-react";
import { useSettingsSetupPrompt } from "#features/settings/use-settings-setup-prompt.ts";
import { Button } from "#ui/controls/button.tsx";

/** A one-time notice that says which targets and costs the figures use. */
export function SettingsSetupNotice() {
  const { open, templateName, setUp, dismiss } = useSettingsSetupPrompt();
  if (!open) return null;
  return (
    <section
      aria-label="Set up your profit settings"
      className="flex items-center gap-2 border-rule border-t px-panel py-2"
    >
      <p className="mr-auto text-copy text-ink-2">
        Figures use the <strong className="font-medium text-ink">{templateName}</strong> template and your own
        targets and costs.
      </p>
      <Button type="button" size="sm" onClick={setUp}>
        Review targets
        <ArrowRight aria-hidden="true" />
      </Button>
      <Button type="button" variant="ghost" size="icon-sm" aria-label="Dismiss" onClick={dismiss}>
        <X aria-hidden="true" />
      </Button>
    </section>
  );
}
