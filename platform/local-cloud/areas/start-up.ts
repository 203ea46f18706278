import type { AreaFactory } from '../contract';

const HELP = '/local/help';

/** Machine and performance checks. This platform lets every machine in. */
export const startUp: AreaFactory = ({ origin }) => ({
  routes: {
    'client/qv.big_class.check_machine_notice': () => ({
      need_weak_alert: 0,
      can_enter_live: 1,
      help_center_url: origin() + HELP,
    }),
    'client/qv.big_class.get_performance_limitation': () => ({
      packetLossLimit: 30,
      storageLimitation: 100,
      cpuLimitation: 100,
    }),
  },
});
