import { useEffect } from "react";
import { useAppNavigate } from "#core/session/router-hooks.ts";
import { useUnsent } from "#core/session/unsent.ts";
import { tellUnsavedBoxes } from "./boxes/box-messages.ts";
import { planHref } from "./parts/links.ts";

/** At the start, tells of boxes that an outage has kept on this computer. Their shipment sends them once it is open. */
export function useUnsentBoxesNotice(): void {
  const unsent = useUnsent("boxes");
  const navigate = useAppNavigate();
  useEffect(() => {
    for (const id of unsent?.ids() ?? [])
      if (planHref(id) !== location.pathname)
        tellUnsavedBoxes(id, "They are sent when you open their shipment.", () => navigate(planHref(id)));
  }, [unsent, navigate]);
}
