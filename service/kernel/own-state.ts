/** Answers with the file that keeps the service's state: who finds a service running can tell whether it is their own. */
export const STATE_FILE_PATH = "/state-file";
