import { useEffect } from "react";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { useUnsentEdits } from "#core/session/unsent.ts";
import { showUnsavedBoxesToast } from "./boxes/box-messages.ts";
import { getPlanUrl } from "./parts/links.ts";

/**
 * On startup, shows a message for boxes that an outage left unsaved on this computer. Opening their shipment sends
 * them.
 */
export function useUnsentBoxesNotice(): void {
  const unsentBoxes = useUnsentEdits("boxes");
  const navigate = useAppNavigate();
  useEffect(() => {
    for (const id of unsentBoxes?.listIds() ?? [])
      if (getPlanUrl(id) !== location.pathname)
        showUnsavedBoxesToast(id, "Open the shipment to send them.", () => navigate(getPlanUrl(id)));
  }, [unsentBoxes, navigate]);
}
