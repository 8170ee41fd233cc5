/** Stands in place of a control that cannot be shown. */
export const UnSupportedComponent = ({ message }: { message: string }) => (
  <span className="form-builder-unsupported">{message}</span>
)
