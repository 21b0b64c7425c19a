/*
 * Shows the layout chooser wired to the layout store's own chooseLayout, not to a stub.
 */
import { LayoutChooser } from "../layout/layout-chooser.tsx";
import { chooseLayout } from "../layout/store.ts";

const Demo = () => <LayoutChooser onChoose={chooseLayout} />;

export default { title: "Layout chooser", order: 90, Demo };
