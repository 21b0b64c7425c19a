/*
 * Makes the assistant's page the default export of its route.
 */
import { AssistantPage } from "#features/assistant/assistant-page.tsx";

export default AssistantPage;
