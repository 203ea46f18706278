/*
 * Keeps the drive's summary in a shallow ref, which each successful load replaces as a whole.
 */
import { shallowRef } from 'vue';
import { useLoad } from '../../ui';
import type { DriveSummary } from '../records';
import type { DriveService } from '../drive-service';

const OWN_CAPACITY_MB = 20_480;

/** How full the drive is. */
export function useCapacity(service: Pick<DriveService, 'getSummary'>) {
  // Stands until the first answer; later, fields that an answer omits keep their earlier values.
  const capacity = shallowRef<DriveSummary>({
    use_capacity: 0,
    available_capacity: OWN_CAPACITY_MB,
    own_capacity: OWN_CAPACITY_MB,
  });
  const { load } = useLoad(
    () => service.getSummary(),
    (summary) => (capacity.value = { ...capacity.value, ...summary }),
  );
  return { capacity, readCapacity: load };
}
