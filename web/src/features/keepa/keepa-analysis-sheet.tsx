/*
 * Shows the Keepa analysis of one product in a sheet that is open for as long as an ASIN is given.
 * `AnalysisContent` requests the data and chooses between an error, a skeleton and the tabs, while
 * the header and the `aside` stay visible in all three cases. Errors go to `AnalysisError`, which
 * offers to confirm the token cost, connect Keepa or try again, depending on what went wrong.
 */
import { type ReactNode, useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { keepaErrorText, keepaTokenEstimate } from "#core/api/keepa-errors.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import {
  Sheet,
  SheetActions,
  SheetContent,
  SheetDescription,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState, TryAgainButton } from "#ui/status/states.tsx";
import { keepaSavedEntity } from "./rows/keepa-saved.ts";
import { ActionNotice, LoadButton } from "./sheet/action-notice.tsx";
import { DemandTab } from "./sheet/demand-tab.tsx";
import { OffersTab } from "./sheet/offers-tab.tsx";
import { OverviewTab } from "./sheet/overview-tab.tsx";
import { RiskTab } from "./sheet/risk-tab.tsx";
import { useKeepaAnalysis } from "./sheet/use-keepa-analysis.ts";

/**
 * Drives both the tab buttons and their panels, so a new entry adds both. Each `Content` gets the
 * loaded analysis as its only prop.
 */
const TABS = [
  { value: "overview", label: "Overview", Content: OverviewTab },
  { value: "offers", label: "Offers", Content: OffersTab },
  { value: "demand", label: "Demand & competition", Content: DemandTab },
  { value: "risk", label: "Risk", Content: RiskTab },
];

interface KeepaAnalysisSheetProps {
  /** The sheet is open while this is set. */
  asin: string | null;
  /**
   * Must clear `asin` when called with false, because the sheet is always rendered as open while
   * an ASIN is set.
   */
  onOpenChange: (open: boolean) => void;
  /** Shown at the top of the sheet. */
  aside?: ReactNode;
}

/** Most pages call `openKeepaSheet` instead. Only use this component if you need an `aside`. */
export const KeepaAnalysisSheet = ({ asin, onOpenChange, aside }: KeepaAnalysisSheetProps) =>
  asin && (
    <Sheet open onOpenChange={onOpenChange}>
      <SheetContent size="lg">
        <AnalysisContent key={asin} asin={asin} aside={aside} />
      </SheetContent>
    </Sheet>
  );

/**
 * The parent keys this by ASIN, so another product starts with fresh state, on the first tab,
 * instead of inheriting the previous one's.
 */
function AnalysisContent({ asin, aside }: { asin: string; aside: ReactNode }) {
  // `request` collects what remains of the hook's result, including `error`, `retry` and
  // `confirm`, and is passed on whole to `AnalysisError`.
  const { analysis, isUpdating, ...request } = useKeepaAnalysis(asin);
  // Has to equal one of the values in `TABS`, or no panel would be selected at first.
  const [tab, setTab] = useState("overview");

  // The error is checked first, so it replaces the tabs even if an analysis is present. An update
  // without an error keeps the tabs on screen and only dims them.
  function renderAnalysis() {
    if (request.error) return <AnalysisError {...request} />;
    if (!analysis) return <TableSkeleton rows={6} />;
    return (
      <Tabs mode="tabs" value={tab} onValueChange={setTab} className="-mt-2 gap-4">
        <TabsList aria-label="Keepa analysis sections">
          {TABS.map(({ value, label }) => (
            <TabsTrigger key={value} value={value}>
              {label}
            </TabsTrigger>
          ))}
        </TabsList>
        {TABS.map(({ value, Content }) => (
          <TabsContent
            key={value}
            value={value}
            aria-busy={isUpdating || undefined}
            className={`grid gap-4 transition-opacity ${isUpdating ? "opacity-60 delay-150" : ""}`}
          >
            <Content analysis={analysis} />
          </TabsContent>
        ))}
      </Tabs>
    );
  }

  // The header can't rely on the analysis: until it arrives, the title falls back to a general one
  // and the ASIN identifies the product. Saving to a folder therefore works before loading ends or
  // after it fails.
  return (
    <>
      <SheetHeader className="flex-row items-center gap-3">
        {analysis && <ProductThumbnail src={analysis.image} size="lg" />}
        <div className="min-w-0 flex-1">
          <SheetTitle className="line-clamp-2">{analysis?.title || "Keepa product analysis"}</SheetTitle>
          <SheetDescription className="text-ink-3 text-label">
            <span className="font-mono">{asin}</span>
            {analysis?.brand && ` · ${analysis.brand}`}
            {analysis?.category_path?.length ? ` · ${analysis.category_path.join(" › ")}` : null}
          </SheetDescription>
        </div>
        <SheetActions>
          <SaveToFolderButton item={keepaSavedEntity(asin, analysis?.title)} />
        </SheetActions>
      </SheetHeader>
      <div className="isolate grid gap-4 p-5 aura:p-6">
        {aside}
        {renderAnalysis()}
      </div>
    </>
  );
}

/**
 * Goes from the most specific case to the most general: a token cost to confirm, a failure without
 * an answer from the API, then an error the API reported.
 */
function AnalysisError({
  error,
  retry,
  confirm,
}: Omit<ReturnType<typeof useKeepaAnalysis>, "analysis" | "isUpdating">) {
  // Empty when the error carries no token estimate, in which case the checks below handle it.
  const tokens = formatInteger(keepaTokenEstimate(error));
  if (tokens) {
    return (
      <ActionNotice
        title="This product needs Keepa tokens"
        description={`Full history, offers and Buy Box data for this product cost about ${tokens} Keepa tokens, above your workspace's threshold.`}
      >
        <LoadButton onLoad={confirm}>Load ({tokens} tokens)</LoadButton>
      </ActionNotice>
    );
  }
  // After this, `error` is known to be an API error, which the code below needs to read its
  // `kind`.
  if (!isApiError(error) || error.kind === "network") {
    return <ErrorState error={error} onRetry={retry} dataName="this product" />;
  }
  // If the capability is unavailable, the action leads to the integrations page in place of a
  // retry.
  return (
    <ActionNotice role="alert" title="Keepa couldn't load this product" description={keepaErrorText(error)}>
      {error.kind === "capability_unavailable" ? (
        <Button asChild size="sm">
          <Link href="/integrations">Connect Keepa in Integrations</Link>
        </Button>
      ) : (
        <TryAgainButton onRetry={retry} />
      )}
    </ActionNotice>
  );
}
