/*
 * Renders the setup screen of a workspace as a numbered list of steps, next to a side column with
 * other ways to start. A single useOnboardingActions call supplies the data. The create functions
 * turn that object into plain Step records, and OnboardingStep draws them in order. The mode prop
 * tells whether the authorization has already been given, which moves the current step from
 * authorization to checks. The sample data button appears as the first step or in the side column,
 * but not in both.
 */
import { ArrowRight, Calculator } from "lucide-react";
import { useId } from "react";
import { Link } from "#ui/controls/link.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { TILE_ROW_STYLE } from "../tile-kit.tsx";
import { OnboardingStep } from "./onboarding-step.tsx";
import {
  createAuthorizeStep,
  createChecksStep,
  createDemoStep,
  createTemplateStep,
  DEMO_WORKSPACE_TEXT,
  DemoButton,
} from "./steps.tsx";
import { type Onboarding, useClearCachedFigures, useOnboardingActions } from "./use-onboarding.ts";

/**
 * Also shown while the integrations load, because an integration that isn't known yet counts as
 * offered.
 */
const AMAZON_OFFERED_TEXT = {
  title: "Connect your Amazon seller account",
  description:
    "Zanquill shows prices, fees, selling eligibility, inventory, orders and payouts from your own seller account. Until it's connected, this workspace shows no Amazon figures.",
};

/**
 * Shown only once the loaded list marks Amazon as not offered.
 */
const AMAZON_NOT_OFFERED_TEXT = {
  title: "Get started with Zanquill",
  description:
    "Connecting a seller account isn't offered here yet. Try the Demo Workspace with labelled sample data, or work out profit by hand with your own numbers.",
};

const WITHOUT_AMAZON_LINKS = [
  {
    href: "/calculator",
    label: "Profit calculator",
    text: "Work out fees and profit by hand.",
    Icon: Calculator,
  },
];

/**
 * Prefers connecting over the demo and the demo over research by hand. canConnect is false for
 * members who aren't owner or admin, so they get "demo" if it's available, even where Amazon is
 * offered.
 */
function recommendedStart({ canConnect, isDemoAvailable }: Onboarding) {
  if (canConnect) return "connect";
  return isDemoAvailable ? "demo" : "research";
}

/** Guides the user from a new workspace to live figures. */
export function HomeOnboarding({ mode }: { mode: "setup" | "connecting" }) {
  const id = useId();
  const isConnecting = mode === "connecting";
  useClearCachedFigures();
  const onboarding = useOnboardingActions();
  const { me, integrations, isAmazonOffered, isDemoAvailable, openDemo, sourcing } = onboarding;
  const { title, description } = isAmazonOffered ? AMAZON_OFFERED_TEXT : AMAZON_NOT_OFFERED_TEXT;
  // The pending check keeps the steps from jumping. While the integrations load, canConnect is
  // still false, so the demo would take the first place and lose it again as soon as a connection
  // turned out to be possible.
  const isDemoFirst = !isConnecting && !integrations.isPending && recommendedStart(onboarding) === "demo";
  // The template list is empty unless the saved criteria match a template, so this also hides the
  // step from users with their own values.
  const canChooseTemplate = sourcing.templates.length > 0 && me?.role !== "viewer";
  // Steps that don't apply are false and get removed before the numbering, so the numbers have no
  // gaps. Without the demo step, authorization is 1, checks 2 and templates 3; the demo moves each
  // of them up by one. The title serves as the React key, so no two steps may share one.
  const steps = [
    isDemoFirst && createDemoStep(onboarding),
    createAuthorizeStep(onboarding, isConnecting),
    createChecksStep(onboarding, isConnecting),
    canChooseTemplate && createTemplateStep(onboarding),
  ].filter((step) => step !== false);
  return (
    <section
      aria-labelledby={id}
      data-testid="amazon-onboarding"
      className="mx-auto w-full max-w-184 xl:max-w-270 xl:pt-6"
    >
      <PageHeader
        variant="hero"
        plane={null}
        title={<span id={id}>{isConnecting ? "Finishing your Amazon connection" : title}</span>}
        description={description}
        className="max-w-184"
      />
      <div className="grid items-start gap-4 xl:grid-cols-[minmax(0,46rem)_20rem] xl:gap-6">
        <Panel as="div" className="p-6">
          <ol aria-label="Steps to get started">
            {steps.map((step, index) => (
              <OnboardingStep key={step.title} number={index + 1} {...step} />
            ))}
          </ol>
        </Panel>
        <aside aria-label="Other ways to start" className="grid gap-4 text-copy">
          <Panel title="Research without Amazon" titleId="without-amazon">
            {WITHOUT_AMAZON_LINKS.map(({ href, label, text, Icon }) => (
              <Link key={href} href={href} className={TILE_ROW_STYLE}>
                <Icon aria-hidden="true" className="size-8 shrink-0 rounded-ctl bg-well p-2 text-ink-2" />
                <span className="flex-1">
                  <span className="block font-medium">{label}</span>{" "}
                  <span className="block text-ink-3 text-label">{text}</span>
                </span>
                <ArrowRight aria-hidden="true" className="size-4 text-ink-3" />
              </Link>
            ))}
          </Panel>
          {!isDemoFirst && isDemoAvailable && (
            <Panel
              title="Try sample data"
              titleId="demo-heading"
              bodyClassName="grid justify-items-start gap-3"
            >
              <p className="text-ink-2">{DEMO_WORKSPACE_TEXT}</p>
              <DemoButton openDemo={openDemo} variant="secondary" />
            </Panel>
          )}
        </aside>
      </div>
    </section>
  );
}
