import { useEffect } from "react";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { useUnsent } from "#core/session/unsent.ts";
import { tellUnsavedBoxes } from "./boxes/box-messages.ts";
import { planHref } from "./parts/links.ts";

/**
 * On startup, shows a message for boxes that an outage left unsaved on this computer. Opening their shipment sends
 * them.
 */
export function useUnsentBoxesNotice(): void {
  const unsent = useUnsent("boxes");
  const navigate = useAppNavigate();
  useEffect(() => {
    for (const id of unsent?.ids() ?? [])
      if (planHref(id) !== location.pathname)
        tellUnsavedBoxes(id, "Open the shipment to send them.", () => navigate(planHref(id)));
  }, [unsent, navigate]);
}
