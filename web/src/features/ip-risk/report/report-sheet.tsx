/*
 * Wraps the report in a side sheet whose open state belongs to the caller. The header takes its
 * brand name and disclaimer from the finished assessment, and `ReportBody` receives the whole
 * check and handles its other states.
 */
import { joinWithDots } from "#shared/format.ts";
import { Sheet, SheetContent, SheetDescription, SheetHeader, SheetTitle } from "#ui/overlay/sheet.tsx";
import { PlaneNote } from "#ui/product/data-plane.tsx";
import type { IpRiskCheck } from "../use-ip-risk-check.ts";
import { IP_RISK_TEXTS } from "../vocabulary.ts";
import { ReportBody } from "./report-body.tsx";

interface IpRiskReportSheetProps {
  asin: string;
  check: IpRiskCheck;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function IpRiskReportSheet({ asin, check, open, onOpenChange }: IpRiskReportSheetProps) {
  // Null until the check is ready. The header then shows the ASIN without a brand and leaves out
  // the disclaimer, so the sheet can open before there is a result.
  const assessment = check.state.kind === "ready" ? check.state.assessment : null;
  return (
    <Sheet open={open} onOpenChange={onOpenChange}>
      <SheetContent size="md" className="overflow-hidden">
        <SheetHeader>
          <PlaneNote plane="keepa" essential>
            {joinWithDots(IP_RISK_TEXTS.eyebrow, IP_RISK_TEXTS.title)}
          </PlaneNote>
          <SheetTitle>Seller-count anomalies and IP evidence</SheetTitle>
          <SheetDescription>{joinWithDots(asin, assessment?.brand?.name)}</SheetDescription>
          {assessment && <p className="text-ink-3 text-meta">{assessment.disclaimer}</p>}
        </SheetHeader>
        <ReportBody check={check} />
      </SheetContent>
    </Sheet>
  );
}
