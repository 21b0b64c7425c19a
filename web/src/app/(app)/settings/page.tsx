/*
 * Shows the placeholder for unbuilt pages, with a fixed title.
 */
import { ComingPage } from "#app/coming-page.tsx";

export default () => <ComingPage title="Targets and costs" />;
