/*
 * Collects what the setup screen needs: the session, the integrations, the demo workspace and the
 * sourcing templates. useOnboardingActions combines them into one object, and the step functions
 * take that object by its inferred type. useSourcingTemplate compares the saved criteria with the
 * templates before it offers any. Clearing the cached figures is a separate hook without a result,
 * which the screen calls next to it.
 */
import { useQuery, useQueryClient } from "@tanstack/react-query";
import { useEffect } from "react";
import { affectedBy, endpoints, qk } from "#core/api/endpoints.ts";
import { profitAnalyticsKeys } from "#core/api/operations/business-analytics.ts";
import { integrationsQuery, sourcingSettingsQuery } from "#core/api/queries.ts";
import type { Integration } from "#core/api/records/integrations.ts";
import type { SettingsTemplates } from "#core/api/records/sourcing.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { isOwnerOrAdmin } from "#core/session/roles.ts";
import { changeCriteria } from "#features/sourcing/change-criteria.ts";
import { useSettingsTemplates } from "#features/sourcing/use-settings-templates.ts";
import { isIntegrationNotOffered } from "#frame/amazon-setup.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

/**
 * Removes the empty figures from the cache, so that the dashboard doesn't briefly show them once Amazon is connected.
 */
export function useClearCachedFigures(): void {
  const queryClient = useQueryClient();
  // Runs after the first render. The keys match as prefixes, so queries with longer keys below
  // them are removed too.
  useEffect(() => {
    for (const queryKey of [qk.business, profitAnalyticsKeys.all]) queryClient.removeQueries({ queryKey });
  }, [queryClient]);
}

/** An integration counts as offered while the list loads, or if it isn't listed. */
const isAmazonNotOffered = (amazon?: Integration) => amazon !== undefined && isIntegrationNotOffered(amazon);

/**
 * Inferred from the hook, so a field added to its result reaches the step functions without
 * another declaration.
 */
export type Onboarding = ReturnType<typeof useOnboardingActions>;

export function useOnboardingActions() {
  const { me, setOrganization } = useAuth();
  const integrations = useQuery(integrationsQuery);
  // Undefined while the list loads, after a failed first load, and if the integration isn't
  // listed.
  const amazon = integrations.data?.find(({ key }) => key === "amazon_spapi");
  const isAdmin = isOwnerOrAdmin(me?.role);
  const openDemo = useWrite({
    send: endpoints.openDemoWorkspace,
    errorMessage: "Couldn't open the Demo Workspace",
    onSuccess: ({ organization_id }) => setOrganization(organization_id),
  });
  // The two Amazon flags treat missing data in opposite ways. While the list loads,
  // isAmazonOffered is true, which avoids a premature "not offered", but canConnect is false,
  // because it needs an admin, the status "available" and a link.
  return {
    me,
    integrations,
    amazon,
    isAdmin,
    isAmazonOffered: !isAmazonNotOffered(amazon),
    canConnect: isAdmin && amazon?.status === "available" && Boolean(amazon.connect_url),
    isDemoAvailable: me?.demo_workspaces_available === true,
    openDemo,
    sourcing: useSourcingTemplate(),
  };
}

function useSourcingTemplate() {
  const { templates = [], fields = [] } = useSettingsTemplates().data ?? {};
  const criteria = useQuery(sourcingSettingsQuery).data;
  // One template has to agree with the saved criteria in every field. If a template has 30 and 15
  // and the saved values are 30 and 20, it doesn't match. Until the templates load, the list is
  // empty and nothing matches.
  const hasTemplateValues = templates.some(({ settings }) =>
    fields.every((field) => settings[field] === criteria?.[field]),
  );
  // Copies only the listed fields from the template and stores its id with them, so that the
  // picker can show which one is selected.
  const apply = useWrite({
    send: ({ id, settings }: SettingsTemplates["templates"][number]) =>
      changeCriteria({
        ...Object.fromEntries(fields.map((field) => [field, settings[field]])),
        settings_template: id,
      }),
    updatesQuery: qk.settings,
    invalidates: [...affectedBy.criteria, qk.settingsWorkspace],
    successMessage: (_, { name }) => `${name} targets and costs applied. Review them any time in Settings.`,
  });
  return {
    // If users have entered their own values, don't offer templates, because a single click would replace those values.
    templates: hasTemplateValues ? templates : [],
    current: criteria?.settings_template ?? "oa",
    apply,
  };
}
