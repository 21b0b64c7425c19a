interface DataNoticeProps {
  /** Whether the workspace shows samples, until an answer of the service tells. */
  fallbackDemo: boolean;
}

/** The line under the header on what the figures are made of. */
export const DataNotice = (_: DataNoticeProps) => null;
