import type { AreaFactory } from '../contract';

const HELP = '/local/help';

/** Version, machine and performance checks. This platform has no newer client and lets every machine in. */
export const startUp: AreaFactory = ({ origin }) => ({
  routes: {
    'client/qv.big_class.client.check_version': () => ({
      is_must_update: 0,
      is_update: 0,
      is_alert: 0,
      is_full_update: 0,
      version: '',
      remark: '',
      buttton_text: '',
      is_jump: 0,
      src: '',
      update_button_state: 0,
      url: `${origin()}/local/updates`,
    }),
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
