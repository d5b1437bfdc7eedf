import { lazy, Suspense } from 'react';

const Markdown = lazy(() => import('../../look/Markdown.tsx'));

/** What people have written at the provider. Until it can be formatted, it is there as it was typed. */
export const MarkdownText = ({ text }: { readonly text: string }) => (
  <div className="git-markdown">
    <Suspense fallback={<p>{text}</p>}>
      <Markdown text={text} hasHtml={false} />
    </Suspense>
  </div>
);
