import { qk } from "#core/api/endpoints.ts";
import { useWrite, type WriteOptions } from "#ui/hooks/use-write.ts";

/** Saves a change to the team, and waits until the members and invitations have been refetched. */
export const useTeamWrite = <Input, Data>(options: WriteOptions<Input, Data>) =>
  useWrite({ invalidates: [qk.members, qk.invitations], awaitsRefetch: true, ...options });
