/*
 * Prices a whole job or one part of it, by handing the amounts and the record of the job's
 * location to the shared job functions.
 */
import { Injectable, inject } from '@angular/core';
import { type JobAttribution, type JobRecord, type JobTotals, attributedValue, jobTotals } from '#domain/jobs';
import { LocationService } from '../core/location.service';

/** Prices jobs, for any feature that has some. */
@Injectable({ providedIn: 'root' })
export class JobService {
  private readonly locationService = inject(LocationService);
  readonly locations = this.locationService.locations;

  /**
   * Both totals come through here and so use the same location: items of 40 and 60 pass [40, 60],
   * a part of 40 just [40].
   */
  private readonly price = ({ location }: JobRecord, values: readonly number[]) =>
    jobTotals(values, this.locationService.returnLocationObjectFromId(location));

  /** Of one part of a job. */
  returnMilestoneTotal = (amount: number, _milestone: unknown, job: JobRecord): JobTotals => this.price(job, [amount]);
  returnTotals = (job: JobRecord): JobTotals =>
    this.price(
      job,
      job.jobItems.map(({ value }) => value),
    );
  returnAttributablePricing = (attribution: JobAttribution, job: JobRecord): number => attributedValue(attribution, job);
}
