/** Returns the path of the running service's state file, so that scripts can tell whether the service is their own. */
export const STATE_FILE_PATH = "/state-file";
