import { formatMoment, formatWholeMoment } from '../../look/formatMoment.ts';

/** When something was committed, shelved or tagged. */
export const Moment = ({ date }: { readonly date: string | undefined }) =>
  date && (
    <span className="name" title={formatWholeMoment(Date.parse(date))}>
      {formatMoment(Date.parse(date))}
    </span>
  );
