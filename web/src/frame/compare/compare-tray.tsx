/** The basket of products to compare, at the foot of the window. */
export const CompareTray = () => null;

/** Leads to the comparison while the basket holds something. */
export const CompareButton = () => null;
