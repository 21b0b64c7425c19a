/*
 * Loads what the settings editor needs and decides whose settings it shows. The scope query
 * describes the user's place in the workspace, the scope follows from that and from the user's
 * choice, and the scope picks the settings query. State here links the bar and the editor: the
 * dirty flag goes from the editor to the bar, and a switch or reset reaches the editor as a new
 * `key`.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { sourcingScopeQuery } from "#core/api/queries.ts";
import type { SettingsScope } from "#core/api/records/sourcing.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { SettingsScopeBar } from "./settings-scope-bar.tsx";
import { type SettingsPart, SourcingSettingsEditor } from "./sourcing-settings-editor.tsx";
import { SETTINGS_QUERIES } from "./use-sourcing-settings-form.ts";

/** The form for the buying criteria: the user's own, or the workspace's defaults. */
export function SourcingSettingsForm({ part }: { part: SettingsPart }) {
  const { me } = useAuth();
  const scopeQuery = useQuery(sourcingScopeQuery);
  // Until the scope query has data, these defaults grant no editing of the workspace and assume no
  // personal copy. `member_count` is then undefined, so `isSolo` is false.
  const {
    member_count,
    can_edit_workspace = false,
    personal = false,
    european_marketplace = false,
  } = scopeQuery.data ?? {};
  const isSolo = member_count === 1 && can_edit_workspace;

  const [chosenScope, setChosenScope] = useState<SettingsScope>("personal");
  // A solo user gets no choice of scope: they edit their personal copy if there is one, or else
  // the workspace defaults.
  const activeScope = personal ? "personal" : "workspace";
  const scope = isSolo ? activeScope : chosenScope;
  const settingsQuery = useQuery(SETTINGS_QUERIES[scope]);
  // Each reset raises this, so the `key` goes from `personal 0` to `personal 1`, and a fresh
  // editor drops the old form values.
  const [resetCount, setResetCount] = useState(0);
  const [isDirty, setDirty] = useState(false);

  // Data that is already loaded wins over an error, so a failed refetch doesn't take the form away
  // from the user.
  if (!settingsQuery.data && settingsQuery.isError)
    return (
      <ErrorState
        dataName="your settings"
        error={settingsQuery.error}
        onRetry={() => settingsQuery.refetch()}
      />
    );
  // While the workspace defaults load, keep the bar on screen, because the user has just pressed it.
  const hidesScopeBar = !scopeQuery.isFetched || (!settingsQuery.data && scope === "personal");
  // `isFetched` is also true after a failure, so a failed scope query doesn't leave the skeleton
  // on screen.
  if (hidesScopeBar) return <RowsSkeleton rows={6} />;

  return (
    <>
      <SettingsScopeBar
        scope={scope}
        isSolo={isSolo}
        hasPersonalCopy={personal}
        canEditWorkspace={can_edit_workspace}
        isDirty={isDirty}
        onScopeChange={setChosenScope}
        onReset={() => setResetCount((count) => count + 1)}
      />
      {settingsQuery.data ? (
        <SourcingSettingsEditor
          key={`${scope} ${resetCount}`}
          settings={settingsQuery.data}
          scope={scope}
          part={part}
          isSolo={isSolo}
          isEuropean={european_marketplace}
          readOnly={me?.role === "viewer"}
          onDirtyChange={setDirty}
        />
      ) : (
        <RowsSkeleton rows={6} />
      )}
    </>
  );
}
