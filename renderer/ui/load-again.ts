/**
 * After an outage a module loads again. After an update of the application its file is gone: then the page is reloaded,
 * unless nothing answers at its address, where the browser would show its own error page instead.
 */
export const load_again = <Module>(load: () => Promise<Module>): Promise<Module> =>
  load().catch(async (error: unknown) => {
    const page = await fetch(location.href, { cache: 'no-store' }).catch(() => undefined);
    if (page?.ok) location.reload();
    throw error;
  });
