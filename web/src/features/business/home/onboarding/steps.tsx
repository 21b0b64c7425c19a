/*
 * Turns the onboarding data into the Step records of the setup list and holds the controls that
 * those steps carry. The create functions call no hooks themselves, so the caller may skip a step
 * conditionally; hooks belong in components such as ConnectButton. Authorization and checks belong
 * together: isConnecting marks the first as done and makes the second the current one. For
 * authorization, body and action are chosen separately from the same query, so their cases have to
 * fit together.
 */
import { ShoppingBag } from "lucide-react";
import { AmazonConnectionCheck } from "#features/integrations/amazon-connection-check.tsx";
import { useConnectIntegration } from "#features/integrations/use-connect-integration.ts";
import { Button, type ButtonVariant } from "#ui/controls/button.tsx";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import type { StepState } from "../tile-kit.tsx";
import type { Step } from "./onboarding-step.tsx";
import type { Onboarding } from "./use-onboarding.ts";

/**
 * Used both by the demo step and by the side panel of the setup screen.
 */
export const DEMO_WORKSPACE_TEXT =
  "Open a separate Demo Workspace with labelled sample inventory, orders, payouts and leads. It never mixes with this workspace and never contacts Amazon.";

interface DemoButtonProps extends Pick<Onboarding, "openDemo"> {
  variant: ButtonVariant;
}

/**
 * The button is disabled while the request runs, so a second click can't open the workspace twice.
 */
export const DemoButton = ({ openDemo, variant }: DemoButtonProps) => (
  <Button
    variant={variant}
    loading={openDemo.pending}
    disabled={openDemo.pending}
    onClick={() => openDemo.run()}
  >
    Try sample data
  </Button>
);

/**
 * The demo step is created only when the user can't connect and no connection is in progress.
 * Neither of the other two steps is "now" then, so the list doesn't show two next steps.
 */
export const createDemoStep = ({ openDemo }: Onboarding): Step => ({
  title: "Try sample data",
  state: "now",
  body: DEMO_WORKSPACE_TEXT,
  action: <DemoButton openDemo={openDemo} variant="primary" />,
});

/**
 * Without a link the button stays visible but disabled. The check in onClick also narrows the
 * type, because run is called with a string.
 */
function ConnectButton({ url }: { url: string | null | undefined }) {
  const connect = useConnectIntegration({
    errorMessage: "Couldn't start the Amazon connection",
    invalidLinkMessage: "Zanquill sent an authorization link that isn't a valid web address. Try again.",
  });
  return (
    <Button
      variant="amazon"
      loading={connect.pending}
      disabled={connect.pending || !url}
      onClick={() => url && connect.run(url)}
    >
      <ShoppingBag aria-hidden="true" />
      Connect Amazon
    </Button>
  );
}

/**
 * The pending case must come first: amazon is undefined during loading, and the later cases would
 * treat that like an integration that isn't listed.
 */
function renderAuthorizeBody({ integrations, amazon }: Onboarding) {
  if (integrations.isPending) {
    return (
      <div aria-busy="true" className="grid gap-2 py-1">
        <span className="sr-only">Loading the Amazon connection…</span>
        <Skeleton className="h-3 w-4/5" />
        <Skeleton className="h-3 w-1/2" />
      </div>
    );
  }
  if (amazon?.status === "connected")
    return "Your seller account is authorized. Zanquill changes nothing there unless you tell it to.";
  if (amazon?.status === "available") {
    return "You'll sign in to Seller Central and approve Zanquill's access. It changes nothing there unless you tell it to, and you can remove it any time in Manage Your Apps.";
  }
  // Data is missing here only if loading failed. The body then stays empty, and
  // renderAuthorizeAction shows the error in its place. An empty reason falls back to the general
  // sentence as well.
  return (
    integrations.data && (amazon?.reason || "Connecting an Amazon seller account isn't offered here yet.")
  );
}

function renderAuthorizeAction({ integrations, amazon, isAdmin }: Onboarding) {
  // A failed refetch keeps the earlier data, so the error appears only when there is nothing else
  // to show.
  if (integrations.isError && !integrations.data) {
    return (
      <ErrorState
        error={integrations.error}
        dataName="the Amazon connection"
        onRetry={integrations.refetch}
      />
    );
  }
  // Without an action, OnboardingStep mutes the step if it's waiting or unavailable.
  if (amazon?.status !== "available") return null;
  return isAdmin ? (
    <ConnectButton url={amazon.connect_url} />
  ) : (
    <p>Ask an owner or admin of this workspace to connect Amazon.</p>
  );
}

/**
 * The order matters: a connection in progress or completed wins over everything else. For an
 * available integration and a member who isn't an admin, canConnect is false and the result is
 * "waiting", but the hint to ask an admin counts as an action and keeps the step readable.
 */
function getAuthorizeState(
  { amazon, isAmazonOffered, canConnect }: Onboarding,
  isConnecting: boolean,
): StepState {
  if (isConnecting || amazon?.status === "connected") return "done";
  if (!isAmazonOffered) return "unavailable";
  return canConnect ? "now" : "waiting";
}

export const createAuthorizeStep = (onboarding: Onboarding, isConnecting: boolean): Step => ({
  title: "Authorize Zanquill in Seller Central",
  state: getAuthorizeState(onboarding, isConnecting),
  body: renderAuthorizeBody(onboarding),
  action: renderAuthorizeAction(onboarding),
});

/**
 * An account that is already connected keeps the checks at "waiting", even if Amazon counts as not
 * offered.
 */
function getChecksState({ amazon, isAmazonOffered }: Onboarding, isConnecting: boolean): StepState {
  if (isConnecting) return "now";
  return isAmazonOffered || amazon?.status === "connected" ? "waiting" : "unavailable";
}

/** Creates the step for the checks that follow the authorization. */
export function createChecksStep(onboarding: Onboarding, isConnecting: boolean): Step {
  const { me, isAdmin } = onboarding;
  // The callout below is passed as extra content. Outside of connecting, this step is waiting or
  // unavailable and has no action, so it's muted and the callout stays hidden. Missing roles are
  // therefore visible only while connecting.
  const missingRoles = me?.missing_amazon_roles ?? [];
  return {
    title: "Live-data checks",
    state: getChecksState(onboarding, isConnecting),
    body: isConnecting ? (
      <span role="status" className="flex items-center gap-2">
        <Spinner />
        {me?.data_mode_detail || "Checking access to your seller data"}
      </span>
    ) : (
      "After you authorize, Zanquill checks catalog, pricing, fees, eligibility, inventory, orders and finances, then switches this workspace to live data."
    ),
    action: isConnecting && isAdmin && <AmazonConnectionCheck />,
    extra: missingRoles.length > 0 && (
      <Callout variant="caution" className="mt-2">
        <p>
          Missing Amazon permission: <b className="font-medium">{missingRoles.join(", ")}</b>. Add the role to
          the app in Solution Provider Portal, then connect again.
        </p>
      </Callout>
    ),
  };
}

/**
 * The switch reports only an id, but apply needs the whole template, because it writes the
 * template's settings. The options are built from the same list, so the lookup finds the selected
 * id.
 */
const SourcingTemplatePicker = ({ templates, current, apply }: Onboarding["sourcing"]) => (
  <div className="flex items-center gap-3">
    <SegmentSwitch
      label="Sourcing template"
      options={templates.map(({ id, name }) => ({ value: id, label: name }))}
      value={current}
      busy={apply.pending}
      onChange={(selectedId) => apply.run(templates.find(({ id }) => id === selectedId)!)}
      className="flex-wrap"
    />
    {apply.pending && <Spinner />}
  </div>
);

/**
 * The "choice" state has no label and is never muted, so this step doesn't compete with the one
 * marked as next.
 */
export const createTemplateStep = ({ sourcing }: Onboarding): Step => ({
  title: "How do you source?",
  state: "choice",
  body: "Profit, ROI and Max Cost start from typical targets and costs for how you source. Change any of them later in Settings › Targets & costs.",
  action: <SourcingTemplatePicker {...sourcing} />,
});
