import { downloadBlob } from "#core/api/files.ts";
import { shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ShipmentDocumentKind } from "#core/api/records/shipments.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { failsWith } from "../parts/shipment-error.ts";

const LOOK_MS = 1000;

export type ShipmentDocuments = ReturnType<typeof useShipmentDocument>;

/** Amazon's PDFs of a plan, one at a time. */
export function useShipmentDocument(planId: string) {
  const read = useWrite({
    send: ([shipmentId, kind]: [string, ShipmentDocumentKind]) =>
      shipmentsApi.document(planId, shipmentId, kind),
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
