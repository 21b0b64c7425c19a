import { dotted } from "#shared/format.ts";
import { Sheet, SheetContent, SheetDescription, SheetHeader, SheetTitle } from "#ui/overlay/sheet.tsx";
import { PlaneNote } from "#ui/product/data-plane.tsx";
import type { IpRiskCheck } from "../use-ip-risk-check.ts";
import { IP_RISK_TEXTS } from "../vocabulary.ts";
import { ReportBody } from "./report-body.tsx";

interface IpRiskReportSheetProps {
  asin: string;
  ip: IpRiskCheck;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function IpRiskReportSheet({ asin, ip, open, onOpenChange }: IpRiskReportSheetProps) {
  const assessment = ip.state.kind === "ready" ? ip.state.assessment : null;
  return (
    <Sheet open={open} onOpenChange={onOpenChange}>
      <SheetContent size="md" className="overflow-hidden">
        <SheetHeader>
          <PlaneNote plane="keepa" essential>
            {dotted(IP_RISK_TEXTS.eyebrow, IP_RISK_TEXTS.title)}
          </PlaneNote>
          <SheetTitle>Seller-count anomalies and IP evidence</SheetTitle>
          <SheetDescription>{dotted(asin, assessment?.brand?.name)}</SheetDescription>
          {assessment && <p className="text-ink-3 text-meta">{assessment.disclaimer}</p>}
        </SheetHeader>
        <ReportBody ip={ip} />
      </SheetContent>
    </Sheet>
  );
}
