type Charts = typeof import('./index').fravel;

declare global {
  interface Window {
    /** The chart library, from the first chart on. */
    fravel?: Charts;
  }
}

/** Gives the chart library. It is heavy, so it is loaded with the first chart. */
export async function loadCharts(): Promise<Charts> {
  const { fravel } = await import('./index');
  window.fravel = fravel;
  return fravel;
}
