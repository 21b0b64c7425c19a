/*
 * Shows new users which setup steps are left, and renders nothing once they are done or the user
 * has hidden the list. Progress comes from two places: the dashboard's queries tell whether Amazon
 * is connected and leads exist, and a record in browser storage tells whether the settings link
 * was opened. The record is read once on mount, and later changes go to the state and the storage
 * together.
 */
import { ArrowRight, X } from "lucide-react";
import { useState } from "react";
import { z } from "zod";
import { readStorageJson, writeStorage } from "#core/page/storage.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { HomeTile, StepNumber, type TileProps } from "../tile-kit.tsx";

const STORAGE_KEY = "zq.setup";

/**
 * The order here is the order on screen. The IDs select the entry in the progress object below and
 * are part of the stored visits, so renaming "targets" would make its step open again for users
 * who have done it.
 */
const HOME_SETUP_STEPS = [
  { id: "amazon", title: "Connect your Amazon seller account", href: "/integrations" },
  { id: "targets", title: "Set your profit targets", href: "/settings" },
  { id: "research", title: "Research a product and save it as a lead", href: "/research" },
] as const;

/** If one stored field is invalid, the other one is still used. */
const setupRecordSchema = z
  .object({ visited: z.array(z.string()).catch([]), dismissed: z.literal(true).optional().catch(undefined) })
  .catch({ visited: [] });

export function SetupChecklist({ dashboard: { queries, demo } }: TileProps) {
  const { integrations, leads } = queries;
  const { me } = useAuth();
  // The schema's fallbacks mean that a missing or damaged record can't throw here. For example,
  // {"visited":7} is read as no visits, so the checklist still appears.
  const [record, setRecord] = useState(() => setupRecordSchema.parse(readStorageJson(STORAGE_KEY)));
  // Merges the changes into the current record, so hiding the list keeps the visits. The dismissal
  // isn't tied to a workspace: it hides the checklist for all workspaces in this browser.
  function updateRecord(changes: Partial<typeof record>) {
    const next = { ...record, ...changes };
    setRecord(next);
    writeStorage(STORAGE_KEY, JSON.stringify(next));
  }
  /** Adds the workspace's ID, because each workspace has its own settings. */
  const getVisitKey = (id: string) => `${id} ${me?.organization_id}`;

  // Only the targets step relies on visits. The other links record a visit too, but their steps
  // stay open until the data shows a connection or at least one lead. Targets is pending without
  // the user, because the visit key needs the workspace's ID.
  const progress = {
    amazon: {
      // Assume that Amazon is connected while the integrations load, because only connected workspaces have this
      // dashboard.
      done:
        integrations.data?.some(({ key, status }) => key === "amazon_spapi" && status === "connected") ??
        true,
      isPending: integrations.isPending,
    },
    targets: { done: record.visited.includes(getVisitKey("targets")), isPending: !me },
    research: { done: leads.isPending || Boolean(leads.data?.total), isPending: leads.isPending },
  };
  // Demo data has no Amazon step. It's removed before the steps are numbered and counted, so the
  // list then reads "of 2" instead of "of 3".
  const steps = HOME_SETUP_STEPS.filter(({ id }) => !(demo && id === "amazon")).map((step) => ({
    ...step,
    ...progress[step.id],
  }));
  // Ignore steps that are still loading. Otherwise, the checklist would appear briefly for users who have completed it.
  if (record.dismissed || steps.every(({ done, isPending }) => done || isPending)) return null;
  // Hide the checklist if a request failed. Otherwise, it would wrongly show a step as not done.
  if (integrations.isLoadingError || leads.isLoadingError) return null;

  return (
    <HomeTile
      title="Get set up"
      context={`${steps.filter(({ done }) => done).length} of ${steps.length} done`}
      description="A few steps and this screen fills with your own figures."
      className="gap-3"
      actions={
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label="Hide setup checklist"
          title="Hide setup checklist"
          onClick={() => updateRecord({ dismissed: true })}
        >
          <X aria-hidden="true" />
        </Button>
      }
    >
      <ol className="flex gap-x-6 @5xl:gap-x-14">
        {steps.map(({ id, title, href, done }, index) => (
          <li key={id} className={`flex items-center gap-2.5 ${done ? "" : "@3xl:shrink-0"}`}>
            <StepNumber number={index + 1} state={done ? "done" : "now"} />
            {done ? (
              <span>
                <s className="mr-1.5 text-ink-3">{title}</s>{" "}
                <StatusText tone="pass" className="text-label">
                  Done
                </StatusText>
              </span>
            ) : (
              <>
                <Link
                  href={href}
                  onClick={() =>
                    updateRecord({ visited: [...new Set([...record.visited, getVisitKey(id)])] })
                  }
                  className="flex items-center gap-1.5 rounded-tag font-medium hover:underline"
                >
                  {title}
                  <ArrowRight aria-hidden="true" className="size-3.5 shrink-0 text-ink-3" />
                </Link>
                <span className="sr-only">Not done yet</span>
              </>
            )}
          </li>
        ))}
      </ol>
    </HomeTile>
  );
}
