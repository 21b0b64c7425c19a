import { qk } from "#core/api/endpoints.ts";
import { useWrite, type WriteOptions } from "#ui/hooks/use-write.ts";

/** Saves a change to the team, and waits until the members and invitations have been refetched. */
export const useTeamWrite = <Input, Answer>(options: WriteOptions<Input, Answer>) =>
  useWrite({ refreshes: [qk.members, qk.invitations], waitsForRefresh: true, ...options });
