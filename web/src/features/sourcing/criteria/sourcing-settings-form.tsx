import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { sourcingScopeQuery } from "#core/api/queries.ts";
import type { SettingsScope } from "#core/api/records/sourcing.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { SettingsScopeBar } from "./settings-scope-bar.tsx";
import { type SettingsPart, SourcingSettingsEditor } from "./sourcing-settings-editor.tsx";
import { SETTINGS_RECORDS } from "./use-sourcing-settings-form.ts";

/** The form for the buying criteria: the user's own, or the workspace's defaults. */
export function SourcingSettingsForm({ part }: { part: SettingsPart }) {
  const { me } = useAuth();
  const standing = useQuery(sourcingScopeQuery);
  const {
    member_count,
    can_edit_workspace = false,
    personal = false,
    european_marketplace = false,
  } = standing.data ?? {};
  const solo = member_count === 1 && can_edit_workspace;

  const [chosen, setChosen] = useState<SettingsScope>("personal");
  const inForce = personal ? "personal" : "workspace";
  const scope = solo ? inForce : chosen;
  const record = useQuery(SETTINGS_RECORDS[scope]);
  const [resets, setResets] = useState(0);
  const [isDirty, setDirty] = useState(false);

  if (!record.data && record.isError)
    return <ErrorState thing="your settings" error={record.error} onRetry={() => record.refetch()} />;
  if (!standing.isFetched || (!record.data && scope === "personal")) return <RowsSkeleton rows={6} />;

  return (
    <>
      <SettingsScopeBar
        scope={scope}
        solo={solo}
        personal={personal}
        canEditWorkspace={can_edit_workspace}
        isDirty={isDirty}
        onScope={setChosen}
        onReset={() => setResets((count) => count + 1)}
      />
      {record.data ? (
        <SourcingSettingsEditor
          key={`${scope} ${resets}`}
          settings={record.data}
          scope={scope}
          part={part}
          solo={solo}
          europe={european_marketplace}
          readOnly={me?.role === "viewer"}
          onDirty={setDirty}
        />
      ) : (
        <RowsSkeleton rows={6} />
      )}
    </>
  );
}
