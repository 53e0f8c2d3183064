/** What is made of each record, in a list. One of which nothing can be made is reported and left out, and the others stay. */
export const eachApart = <T, R>(records: readonly T[], make: (record: T) => readonly R[]): R[] =>
  records.flatMap((record) => {
    try {
      return make(record);
    } catch (error) {
      console.error('A record is left out:', error);
      return [];
    }
  });
