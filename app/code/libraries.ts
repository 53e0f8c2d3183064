/** What staff's scripts can load, from the app itself. */
export const libraries = {
  chart: 'assets/libraries/chart.umd.min.js',
  chartDates: 'assets/libraries/chartjs-adapter-date-fns.bundle.min.js',
  vue: 'assets/libraries/vue.global.prod.js',
};
