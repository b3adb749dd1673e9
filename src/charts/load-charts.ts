type Charts = typeof import('./index').fravel;

declare global {
  interface Window {
    /** The chart library. Not set until the first chart loads it. */
    fravel?: Charts;
  }
}

/** Returns the chart library. It is large, so it loads with the first chart. */
export async function loadCharts(): Promise<Charts> {
  const { fravel } = await import('./index');
  window.fravel = fravel;
  return fravel;
}
