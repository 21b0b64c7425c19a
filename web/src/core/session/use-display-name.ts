import { useMutation, useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import { isRecord } from "../api/api-error.ts";
import { endpoints, qk } from "../api/endpoints.ts";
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
  /** The service keeps no name for the person that can be shown. */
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

/** Saves a display name. Callers tell the person when it fails. */
export function useUpdateDisplayName() {
  const cache = useQueryClient();
  const userRecords = {
    queryKey: qk.me,
    predicate: ({ queryKey }: { queryKey: readonly unknown[] }) => queryKey[1] !== "notifications",
  };
  return useMutation({
    mutationFn: (name: string) => endpoints.updateProfile({ display_name: name }),
    onSuccess: ({ display_name }) => {
      cache.setQueriesData(userRecords, (record: unknown) =>
        isRecord(record) && record.user_id ? { ...record, display_name } : record,
      );
      return cache.invalidateQueries(userRecords);
    },
    // The name may have been saved all the same.
    onError: () => cache.invalidateQueries(userRecords),
  });
}
