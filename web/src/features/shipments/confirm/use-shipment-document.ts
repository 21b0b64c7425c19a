import { downloadBlob } from "#core/api/files.ts";
import { shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ShipmentDocumentKind, ShipmentPlan } from "#core/api/records/shipments.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { failsWith } from "../parts/shipment-error.ts";
import { useSeenPlan } from "../parts/use-seen-plan.ts";

const LOOK_MS = 1000;

export type ShipmentDocuments = ReturnType<typeof useShipmentDocument>;

/** Nobody prints labels without knowing that their shipment is cancelled. All else about it moves by itself. */
export const cancelledOf = ({ stage, shipments }: ShipmentPlan) => ({
  plan: stage === "cancelled",
  shipments: shipments.filter(({ status }) => status === "CANCELLED").map(({ id }) => id),
});

/** Amazon's PDFs of a plan, one at a time. */
export function useShipmentDocument(plan: ShipmentPlan) {
  const sendSeen = useSeenPlan(plan.id, cancelledOf);
  const read = useWrite({
    send: ([shipmentId, kind]: [string, ShipmentDocumentKind]) =>
      sendSeen(plan, () => shipmentsApi.document(plan.id, shipmentId, kind)),
    fails: failsWith("Couldn't open the document"),
  });

  async function open(shipmentId: string, kind: ShipmentDocumentKind, mode: "view" | "download") {
    // At the press: a window that is asked for when the file has arrived is refused without a word.
    const viewer = mode === "view" ? window.open("", "_blank", "width=900,height=700") : null;
    const file = await read.runAsync([shipmentId, kind]).catch(() => viewer?.close());
    if (!file) return;
    if (!viewer) return downloadBlob(file.blob, file.filename ?? `${kind}.pdf`);
    // Whatever the answer calls itself, it must not become a page with this window's rights.
    const url = URL.createObjectURL(new Blob([file.blob], { type: "application/pdf" }));
    viewer.location.replace(url);
    // Its window can save the document for as long as it is open, and tells nobody when it closes.
    const look = setInterval(() => {
      if (!viewer.closed) return;
      clearInterval(look);
      URL.revokeObjectURL(url);
    }, LOOK_MS);
  }

  return { open, isBusy: read.pending };
}
