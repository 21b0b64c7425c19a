/** The assistant's place beside the page. */
export const AssistantDock = () => null;
