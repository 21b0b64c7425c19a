import { useQueryClient } from "@tanstack/react-query";
import { useCallback, useMemo } from "react";
import { isRecord } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { useAuthOrNull } from "./desktop-auth-context.tsx";
import {
  accountLabelOf,
  displayNameOf,
  emailOf,
  firstNameOf,
  hasRejectedDisplayName,
  initialsOf,
} from "./display-name.ts";

export interface DisplayName {
  name: string | null;
  firstName: string | null;
  label: string;
  initials: string;
  email: string | null;
  /** Whether the name that the service has for the user is empty or can't be shown. */
  missing: boolean;
}

export function useDisplayName(): DisplayName {
  const { me = null, session = null } = useAuthOrNull() ?? {};
  return useMemo(() => {
    const person = { me, session };
    return {
      name: displayNameOf(person),
      firstName: firstNameOf(person),
      label: accountLabelOf(person),
      initials: initialsOf(person),
      email: emailOf(person),
      missing: hasRejectedDisplayName(person),
    };
  }, [me, session]);
}

/** Returns a function that saves a display name. The caller has to show errors. */
export function useUpdateDisplayName(): (name: string) => Promise<string | undefined> {
  const queryClient = useQueryClient();
  return useCallback(
    async (name) => {
      // The keys of the notification settings start with "me" too.
      const userRecords = {
        queryKey: qk.me,
        predicate: ({ queryKey }: { queryKey: readonly unknown[] }) => queryKey[1] !== "notifications",
      };
      try {
        const { display_name } = await endpoints.updateProfile({ display_name: name });
        queryClient.setQueriesData(userRecords, (record: unknown) =>
          isRecord(record) && record.user_id ? { ...record, display_name } : record,
        );
        return display_name;
      } finally {
        // Refetch even after an error, because the name may have been saved anyway.
        void queryClient.invalidateQueries(userRecords);
      }
    },
    [queryClient],
  );
}
