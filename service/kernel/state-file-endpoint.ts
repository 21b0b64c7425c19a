/**
 * At this path, the service returns the path of its state file. Scripts use it to tell whether a running service is
 * their own.
 */
export const STATE_FILE_ENDPOINT = "/state-file";
