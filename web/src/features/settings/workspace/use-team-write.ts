import { qk } from "#core/api/endpoints.ts";
import { useWrite, type WriteOptions } from "#ui/hooks/use-write.ts";

/** A change to the team. Both lists are read anew, never edited on screen first. */
export const useTeamWrite = <Input, Answer>(options: WriteOptions<Input, Answer>) =>
  useWrite({ refreshes: [qk.members, qk.invitations], waitsForRefresh: true, ...options });
