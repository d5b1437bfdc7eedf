/**
 * The page begins here, and imports nothing by itself: code that needs a newer browser may fail as soon as it is loaded,
 * and the person would see an empty window.
 */
const start = async (): Promise<void> => {
  const page = document.getElementById('root') as HTMLElement;
  try {
    const { startPage } = await import('./startPage.tsx').catch(explain);
    await startPage(page);
  } catch (error) {
    const message = document.createElement('p');
    message.style.cssText = 'margin: 48px; user-select: text';
    message.textContent = error instanceof Error ? error.message : String(error);
    // In place of what React shows there, which doesn't know of it.
    document.body.replaceChildren(message);
    throw error;
  }
};

const explain = (error: unknown): never => {
  const reason = error instanceof Error ? error.message : String(error);
  throw new Error(
    `This browser can’t show the window: ${reason}. Update it, or install a current Chrome, Edge or Chromium.`,
    { cause: error },
  );
};

void start();
