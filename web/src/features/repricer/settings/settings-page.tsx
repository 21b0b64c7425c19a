/*
 * Builds the repricer settings page from one integrations query. Its data is spread into the
 * cards, each of which picks the part it needs, so they appear together once it has loaded.
 * Changes go the other way: the automation switch calls a write, and its displayed position still
 * comes from the queried data. Roles limit who can operate the switch, but not who sees the page.
 */
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { RepricerIntegrations } from "#core/api/records/repricer.ts";
import { SettingsFrame } from "#features/settings/settings-frame.tsx";
import { SettingsRow, SettingsSection } from "#features/settings/settings-section.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { OnOffStatus } from "../parts/badges.tsx";
import { RepricerRoleNote } from "../parts/notices.tsx";
import { useRepricerIntegrations } from "../parts/queries.ts";
import { useRepricerRole, useRepricerWrite } from "../parts/requests.ts";
import { automationState, planLimitLabel, planUsageText, REPRICER_NOTES } from "../parts/vocabulary.ts";
import { ConnectionsCard } from "./connections-card.tsx";
import { CostImportsCard } from "./cost-imports-card.tsx";

/**
 * Data takes precedence over an error: if both are present, the cards stay on screen. The error
 * state with its retry shows only when there is nothing to display, and the skeleton when there is
 * neither data nor error.
 */
export function RepricerSettingsPage() {
  const { data, error, refetch } = useRepricerIntegrations();
  return (
    <SettingsFrame>
      {data && (
        <>
          <AutomationCard {...data} />
          <ConnectionsCard {...data} />
          <CostImportsCard sources={data.imports} />
          <PlanLimitsCard {...data} />
        </>
      )}
      {!data &&
        (error ? (
          <ErrorState dataName="repricer settings" error={error} onRetry={refetch} />
        ) : (
          <TableSkeleton rows={8} />
        ))}
    </SettingsFrame>
  );
}

/**
 * The switch has no local state. Its checked value is the enabled flag from the props, so a failed
 * write leaves it where it was.
 */
function AutomationCard({
  automation: { enabled, enabled_at, can_enable, can_enable_reason, note },
}: RepricerIntegrations) {
  const { canWrite } = useRepricerRole();
  const toggle = useRepricerWrite({
    send: repricerApi.setAutomation,
    // The second argument is the value given to the write, so the wording follows what the user
    // asked for; when turning on, the sentence is derived from the returned automation state.
    successMessage: (automation, isOn) =>
      isOn
        ? automationState(automation).sentence
        : "Automatic repricing is off: the next automatic request is refused.",
  });
  // Called whether automation is on or off, as hooks must be; the "Since" text also requires it to
  // be enabled.
  const enabledAge = useAge(enabled_at);
  // Blocks only turning on. If automation is enabled while can_enable is false, this is false and
  // the switch can still be turned off; the reason is listed below in both cases.
  const isUnavailable = !enabled && !can_enable;
  return (
    <SettingsSection
      title="Automatic repricing"
      description="Background price changes for listings with repricing on."
      bodyClassName="grid gap-3"
    >
      <SettingsRow label="Automatic repricing" description={enabled && enabledAge && `Since ${enabledAge}`}>
        <span className="flex items-center justify-end gap-3">
          <OnOffStatus isOn={enabled} />
          <Switch
            aria-label="Automatic repricing"
            checked={enabled}
            disabled={!canWrite || toggle.pending || isUnavailable}
            onCheckedChange={(on) => toggle.run(on)}
          />
        </span>
      </SettingsRow>
      <ul className="grid list-disc gap-1 pl-4 text-ink-3 text-label">
        <li>Turning it on is an explicit, recorded authorization; turning it off revokes it at once.</li>
        {note && <li className="whitespace-pre-line">{note}</li>}
        <li>{REPRICER_NOTES.hyperdrive}</li>
        {!can_enable && can_enable_reason && (
          <li className="text-warning">
            <span role="note">{can_enable_reason}</span>
          </li>
        )}
      </ul>
      <RepricerRoleNote>Only an admin or owner can turn automatic repricing on or off.</RepricerRoleNote>
    </SettingsSection>
  );
}

/**
 * Shows one cell per limit with its usage and where the limit came from. A "default" source reads
 * "No limit set"; for others underscores become spaces, so a_b reads "From a b".
 */
const PlanLimitsCard = ({ limits }: RepricerIntegrations) => (
  <SettingsSection
    title="Plan limits"
    description="Resolved for this workspace (an override from support, your plan, or unlimited)."
    bodyClassName="grid gap-4"
  >
    <StatGrid cols={2} className="@3xl:grid-cols-3">
      {limits.map((usage) => (
        <StatCell
          key={usage.key}
          size="sm"
          label={planLimitLabel(usage.key)}
          detail={usage.source === "default" ? "No limit set" : `From ${usage.source.replaceAll("_", " ")}`}
          className="tabular-nums"
        >
          {planUsageText(usage)}
        </StatCell>
      ))}
    </StatGrid>
    <p className="text-ink-3 text-label">{REPRICER_NOTES.maven}</p>
  </SettingsSection>
);
