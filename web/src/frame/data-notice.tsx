/*
 * Shows at most one notice for the current data mode and draws it in a shared bar. The mode from
 * the data-mode hook is combined with the user's own data_mode, and the result drives the refresh
 * hook and the choice between the two Amazon notices. The demo check comes first, so sample data
 * wins over a missing or pending connection. Both Amazon notices go through one wrapper that can
 * add a link to the integrations page.
 */
import { ArrowRight } from "lucide-react";
import type { ReactNode } from "react";
import { isDemoMode, resolveDataMode, useDataMode } from "#core/api/data-mode.ts";
import { usePathname } from "#core/page/router-hooks.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { mainElement } from "#ui/keyboard/focus.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { useAmazonSetupState } from "./amazon-setup.ts";
import { useConnectingRefresh } from "./use-connecting-refresh.ts";
import { SampleIcon } from "./workspaces.tsx";

interface DataNoticeProps {
  /** Whether to assume sample data until the service has responded. */
  fallbackDemo: boolean;
}

/** The bar below the header. It appears if the page shows sample data, or if Amazon isn't connected yet. */
export function DataNotice({ fallbackDemo }: DataNoticeProps) {
  const { me } = useAuth();
  const reportedMode = useDataMode();
  // The refresh hook and the two Amazon branches use this combined mode. The demo check takes the
  // reported mode with fallbackDemo instead.
  const mode = resolveDataMode(reportedMode, me?.data_mode);
  // React needs the same hooks in the same order on every render, so this call must stay above the
  // early returns.
  useConnectingRefresh(mode);
  if (isDemoMode(reportedMode, fallbackDemo)) return <DemoBanner />;
  if (mode === "setup") return <AmazonSetupNotice />;
  if (mode === "connecting") return <AmazonConnectingNotice detail={me?.data_mode_detail} />;
  return null;
}

interface NoticeBarProps {
  tone: "caution" | "neutral";
  label: string;
  "data-testid": string;
  icon?: ReactNode;
  action?: ReactNode;
  children: ReactNode;
}

/**
 * The caution tone colours only an svg that is a direct child of the bar, so an icon wrapped in
 * another element wouldn't get the colour. The remaining props are spread last and would override
 * the attributes set before them.
 */
const NoticeBar = ({ tone, label, icon, action, children, ...attributes }: NoticeBarProps) => (
  <div
    role="note"
    aria-label={label}
    data-tone={tone}
    className={mergeClasses(
      "flex min-h-9 items-center gap-2.5 px-4 py-1.5 text-copy text-ink-2 [&_strong]:font-medium [&_strong]:text-ink",
      "sleek:rounded-panel sleek:bg-rail sleek:inset-ring sleek:inset-ring-edge aura:border-rule aura:border-t aura:lg:px-6",
      tone === "caution" && "aura:bg-warning-soft [&>svg]:text-warning",
    )}
    {...attributes}
  >
    {icon}
    <p className="min-w-0 flex-1 text-pretty">{children}</p>
    {action}
  </div>
);

function DemoBanner() {
  const { me, setOrganization } = useAuth();
  // Takes the first organization that isn't a demo. Without a user record, or if all organizations
  // are demos, this is undefined and the bar has no button.
  const realWorkspace = me?.organizations.find(({ is_demo }) => !is_demo);
  function switchWorkspace(workspaceId: string) {
    // Move the focus to the page, because the notice and its button disappear.
    mainElement()?.focus({ preventScroll: true });
    setOrganization(workspaceId);
  }
  return (
    <NoticeBar
      tone="caution"
      label="Demo mode notice"
      data-testid="demo-banner"
      icon={<SampleIcon aria-hidden="true" className="size-4 shrink-0" />}
      action={
        realWorkspace && (
          <Button
            variant="plain"
            size="sm"
            onClick={() => switchWorkspace(realWorkspace.id)}
            className="max-w-1/2"
          >
            <span className="truncate">Switch to {realWorkspace.name}</span>
            <ArrowRight aria-hidden="true" />
          </Button>
        )
      }
    >
      <strong>Demo Workspace:</strong> sample data, not real Amazon data.
    </NoticeBar>
  );
}

interface AmazonConnectionNoticeProps {
  /** The text of the link to the integrations page. */
  linkText?: string;
  children: ReactNode;
}

/**
 * The link needs a non-empty linkText, and it is left out on the integrations page, where it would
 * lead to the page that is already open.
 */
const AmazonConnectionNotice = ({ linkText, children }: AmazonConnectionNoticeProps) => {
  // This tests the prefix, so a page such as /integrations/x hides the link as well.
  const isIntegrationsPage = usePathname().startsWith("/integrations");
  return (
    <NoticeBar
      tone="neutral"
      label="Amazon connection notice"
      data-testid="amazon-setup-notice"
      action={
        linkText &&
        !isIntegrationsPage && (
          <Button asChild variant="plain" size="sm">
            <Link href="/integrations">
              {linkText}
              <ArrowRight aria-hidden="true" />
            </Link>
          </Button>
        )
      }
    >
      {children}
    </NoticeBar>
  );
};

const CONNECT_TEXTS = {
  text: "Amazon figures appear once you connect your seller account.",
  link: "Connect Amazon",
};
/**
 * AmazonSetupNotice indexes this table with the setup state, so each state needs an entry. The
 * texts continue a sentence after "Amazon not connected:", which is why one of them starts in
 * lower case. While the state is unknown, the text is the same as for "connect", but no link is
 * offered.
 */
const SETUP_TEXTS = {
  unknown: { ...CONNECT_TEXTS, link: undefined },
  connect: CONNECT_TEXTS,
  "ask-admin": {
    text: "Amazon figures appear once a workspace owner or admin connects the seller account.",
    link: "Integrations",
  },
  "not-offered": {
    text: "connecting a seller account isn't offered on this deployment yet, so Amazon figures stay empty.",
    link: undefined,
  },
};

function AmazonSetupNotice() {
  const { text, link } = SETUP_TEXTS[useAmazonSetupState()];
  return (
    <AmazonConnectionNotice linkText={link}>
      <strong>Amazon not connected:</strong> {text}
    </AmazonConnectionNotice>
  );
}

/**
 * A missing or empty detail falls back to the default text. The replacement turns an optional
 * final full stop into exactly one, so "Checking" and "Checking." both end as "Checking."
 */
const AmazonConnectingNotice = ({ detail }: { detail: string | null | undefined }) => (
  <AmazonConnectionNotice linkText="Review">
    <strong>Amazon connection:</strong>{" "}
    {(detail || "checking access to your seller data").replace(/\.?$/, ".")}
  </AmazonConnectionNotice>
);
