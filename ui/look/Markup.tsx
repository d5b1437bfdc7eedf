import purify from 'dompurify';
import { useMemo } from 'react';

/** Formatted text from a model, a plugin or the network. What could run or load something is taken out of it. */
export const Markup = ({ html, className }: { readonly html: string; readonly className?: string }) => {
  const clean = useMemo(
    () => purify.sanitize(html, { ADD_ATTR: ['target'], FORBID_TAGS: ['style', 'form', 'input', 'button'] }),
    [html],
  );
  return <span className={className} dangerouslySetInnerHTML={{ __html: clean }} />;
};
