import { toast } from "sonner";

export const unsavedBoxesToast = (planId: string) => `boxes-unsaved:${planId}`;

/** With `open` the message leads to their shipment, which sends them again. */
export const tellUnsavedBoxes = (planId: string, description: string | null, open?: () => void) =>
  toast.error("Your last changes to the boxes may not be saved", {
    id: unsavedBoxesToast(planId),
    description,
    duration: Infinity,
    action: open && { label: "Open the shipment", onClick: open },
  });
