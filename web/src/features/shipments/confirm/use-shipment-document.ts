import { downloadBlob } from "#core/api/files.ts";
import { shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ShipmentDocumentKind } from "#core/api/records/shipments.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { createErrorFormatter } from "../parts/shipment-error.ts";

const CLOSE_CHECK_MS = 1000;

export type ShipmentDocuments = ReturnType<typeof useShipmentDocument>;

/** Opens or downloads a plan's PDFs from Amazon, one at a time. */
export function useShipmentDocument(planId: string) {
  const fetchDocument = useWrite({
    send: ([shipmentId, kind]: [string, ShipmentDocumentKind]) =>
      shipmentsApi.document(planId, shipmentId, kind),
    errorMessage: createErrorFormatter("Couldn't open the document"),
  });

  async function open(shipmentId: string, kind: ShipmentDocumentKind, mode: "view" | "download") {
    // Open the window right away. After the download, the browser would silently block it as a pop-up.
    const viewer = mode === "view" ? window.open("", "_blank", "width=900,height=700") : null;
    const file = await fetchDocument.runAsync([shipmentId, kind]).catch(() => viewer?.close());
    if (!file) return;
    if (!viewer) return downloadBlob(file.blob, file.filename ?? `${kind}.pdf`);
    // Always treat the file as a PDF. As HTML, it could run scripts with this window's permissions.
    const url = URL.createObjectURL(new Blob([file.blob], { type: "application/pdf" }));
    viewer.location.replace(url);
    // Keep the URL until the window is closed, because the user can save the document until then. No event fires when
    // the window closes, so check regularly.
    const timer = setInterval(() => {
      if (!viewer.closed) return;
      clearInterval(timer);
      URL.revokeObjectURL(url);
    }, CLOSE_CHECK_MS);
  }

  return { open, isBusy: fetchDocument.pending };
}
